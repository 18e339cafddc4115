// Mounts a page of the home application without a browser. Its requests go through the real request layer, and the test
// answers them.
import axios, { type InternalAxiosRequestConfig } from 'axios';
import { onTestFinished, vi } from 'vitest';
import { type Component, createApp } from 'vue';
import { createMemoryHistory, createRouter, type Router } from 'vue-router';

export interface Asked {
  /** The last part of the request's path. */
  service: string;
  fields: Record<string, unknown>;
}

/** An answer's `data` or its whole body, or an error if there is no answer. A function returns one of these. */
export type Reply = object | string | ((fields: Asked['fields']) => unknown);

/** The ways in which a service can fail, each with its reply. */
export const faults: [name: string, reply: Reply][] = [
  ['no answer', new Error('time-out')],
  ['an error number', { errNo: 7, errstr: '系统繁忙' }],
  ['broken JSON', '{"errNo":0,"data":{"'],
  ['no data', { errNo: 0, data: null }],
];

/** A reply that comes after so many milliseconds. */
export const late = (ms: number, reply: unknown) => () => new Promise((done) => setTimeout(done, ms, reply));

type Request = InternalAxiosRequestConfig<FormData | string | undefined>;

function fieldsOf({ params, data }: Request): Asked['fields'] {
  if (data === undefined) return params as Asked['fields'];
  return Object.fromEntries(typeof data === 'string' ? new URLSearchParams(data) : data);
}

class Unobserved {
  observe(): void {}
  disconnect(): void {}
}

/**
 * Replaces the clock with a fake one for this test. Unless the test has set it, it begins at noon, since pages load by
 * themselves at midnight. `replies` may be changed later. Only a `realRouter` navigates.
 */
export async function mountPage(page: Component, replies: Record<string, Reply>, realRouter?: Router) {
  vi.useFakeTimers({ now: vi.getMockedSystemTime() ?? Date.parse('2026-05-03T12:00+08:00') });
  vi.stubGlobal('IntersectionObserver', Unobserved).stubGlobal('ResizeObserver', Unobserved);
  const asked: Asked[] = [];
  axios.defaults.adapter = async (config: Request) => {
    const request = { service: config.url!.split('/').at(-1)!, fields: fieldsOf(config) };
    asked.push(request);
    const given = replies[request.service];
    const reply: unknown = await (typeof given === 'function' ? given(request.fields) : given);
    if (reply instanceof Error) throw reply;
    const data = typeof reply === 'string' || 'errNo' in Object(reply) ? reply : { errNo: 0, data: reply };
    return { data, status: 200, statusText: 'OK', headers: { date: new Date().toUTCString() }, config };
  };

  const router = createRouter({ history: createMemoryHistory(), routes: [{ path: '/:any(.*)', component: page }] });
  const push = vi.spyOn(router, 'push').mockResolvedValue(undefined);
  const app = createApp(page).use(realRouter ?? router);
  app.config.warnHandler = (message) => {
    throw new Error(message);
  };
  app.mount(document.body.appendChild(document.createElement('div')));
  onTestFinished(async () => {
    app.unmount();
    await vi.runOnlyPendingTimersAsync();
    vi.useRealTimers().restoreAllMocks();
    document.body.replaceChildren();
  });

  const pass = async (ms = 0): Promise<void> => void (await vi.advanceTimersByTimeAsync(ms));
  const all = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)];
  await pass();
  return {
    ...{ push, pass, all },
    /** The fields of each request to that service. */
    asked: (service: string) => asked.filter((one) => one.service === service).map(({ fields }) => fields),
    text: (selector = 'body') =>
      all(selector)
        .map(({ textContent }) => textContent?.trim())
        .join('|'),
    /** Clicks the first button with this text or label. */
    async click(name: string, within = 'body'): Promise<void> {
      const button = all(`${within} button`).find((one) => [one.textContent?.trim(), one.ariaLabel].includes(name));
      if (!button) throw new Error(`"${name}" cannot be clicked in: ${document.body.textContent}`);
      button.click();
      await pass();
    },
    async setOnline(isOnline: boolean): Promise<void> {
      vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(isOnline);
      window.dispatchEvent(new Event(isOnline ? 'online' : 'offline'));
      await pass();
    },
  };
}
