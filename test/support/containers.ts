// A room window without a browser. The pages of its containers really run the scripts that they are sent.
// Tests that use it mock `pageScripts`, since the bootstrap scripts may not have been built.
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { runInNewContext } from 'node:vm';
import { onTestFinished, vi } from 'vitest';
import { Container } from '@/business/container/Container';
import { ContainerManager } from '@/business/container/ContainerManager';
import { SignalContainerManager } from '@/business/container/SignalContainerManager';
import type { ContainerConfig } from '@/business/container/types';
import MainWindow from '@/common/application/windows/room/MainWindowManager';
import { studentAppConfig } from '@/config/studentAppConfig';
import { host, type Sender } from '@/shell';
import { LOCAL_HOST } from '@/shell/addresses/hosts';
import { type FakePage, FakeWindow, windowsWith } from './fakeWindow';

const LOCAL = `https://${LOCAL_HOST}`;

/** Lets this much time pass, and everything happen that needs no time. */
export const settle = (ms = 0) => vi.advanceTimersByTimeAsync(ms);

/** Makes a package folder. `signals` holds the consume type of each signal that the package consumes, by its number. */
export function packageFolder(signals: Record<number, number | string> | string): string {
  const parent = host.app.path('temp');
  mkdirSync(parent, { recursive: true });
  const folder = mkdtempSync(join(parent, 'package-'));
  const signalNo = Object.entries(signals).map(([signo, type]) => ({ signo, type }));
  writeFileSync(
    join(folder, 'container-signal.json'),
    typeof signals === 'string' ? signals : JSON.stringify({ signalNo }),
  );
  return folder;
}

export class ContainerRoom {
  readonly window = new MainWindow(
    { switchStage: async () => {}, resetContainers: async () => {} },
    windowsWith(new FakeWindow()),
  );
  /** The listeners for one-way answers of the pages. */
  readonly listeners = new Set<(sender: Sender, answer: unknown) => void>();
  readonly registry = new ContainerManager(
    (id, config) =>
      new Container(id, config, {
        on: (_channel, listener) => (this.listeners.add(listener), () => void this.listeners.delete(listener)),
      }),
  );
  readonly facade = new SignalContainerManager(this.registry);
  /** What was called in the pages, in order. `call` is a hook's name, "signals" or "recover". */
  readonly calls: { name: string; call: string; value: unknown }[] = [];
  /** Hooks that the pages do not answer. */
  readonly silent = new Set<string>();

  /** Also replaces the clock with a fake one. */
  constructor() {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
    onTestFinished(() => void vi.useRealTimers());
    studentAppConfig._bootstrap();
    const { window } = this;
    window.createBrowserWindow();
    window.addBrowserView({ name: 'room' });
    const add = window.addBrowserView.bind(window);
    window.addBrowserView = (options) => {
      const view = add(options);
      this.playPage(options.name);
      return view;
    };
  }

  config = (name: string, more: Partial<ContainerConfig> = {}): ContainerConfig => ({
    name,
    type: 1,
    sourceType: 106,
    rootPath: '/course',
    location: {},
    mainWindow: this.window,
    ...more,
  });

  page = (name: string): FakePage => this.window.getBrowserViewWebContent({ name }) as unknown as FakePage;

  views = async (): Promise<string[]> => (await this.window.getBrowserViews()).map(({ name }) => name);

  /** The calls since `told` was last called. */
  told = (): string[] => this.calls.splice(0).map(({ call }) => call);

  answer(page: FakePage, hookName: string, mayCall = true): void {
    const sender = { page, mayCall, frame: { url: `${LOCAL}/quiz/index.html`, origin: LOCAL } } as unknown as Sender;
    for (const listener of [...this.listeners]) listener(sender, { hookName });
  }

  /** Sends an event from a view's page to the main process. */
  ask(name: string, event: string, data: unknown): void {
    this.window.send2MainProcess(event, data, { sourceContainer: 'browserView', sourceID: this.page(name).id });
  }

  /** What was sent to a view's page on a channel. */
  sent = (name: string, channel: string): unknown[] =>
    this.page(name).sent.flatMap(([on, data]) => (on === channel ? [data] : []));

  private playPage(name: string): void {
    const page = this.page(name);
    const keep = (call: string, value: unknown) =>
      this.calls.push({ name, call, value: value && (JSON.parse(JSON.stringify(value)) as unknown) });
    const answerSoon = (hook: string) => this.silent.has(hook) || queueMicrotask(() => this.answer(page, hook));
    const globals = {
      __CONTAINER_SDK__: { triggerHook: (hook: string, params: unknown) => (keep(hook, params), answerSoon(hook)) },
      receiveSignal: (list: unknown) => keep('signals', list),
      signalRecover: (list: unknown) => keep('recover', list),
    };
    Object.assign(page, { run: async (script: string) => void runInNewContext(script, globals) });
    answerSoon('LOAD');
  }
}
