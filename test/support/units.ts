// For unit tests: lets the process under test find a demo school, and replaces the browser's cookies.
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll } from 'vitest';
import { runtimeConfig } from '@/config/runtimeConfig';
import { type Cookie, type CookieToSet, host } from '@/shell';

interface School {
  runtimeFile(folder: string): Promise<string>;
  close(): Promise<void>;
}

/** Makes the school's names lead to this server for the whole test file. Closes the server at the end. */
export async function enrol<Kind extends School>(school: Kind): Promise<Kind> {
  const folder = await mkdtemp(join(tmpdir(), 'school-units-'));
  const runtime = JSON.parse(await readFile(await school.runtimeFile(folder), 'utf8')) as typeof runtimeConfig;
  const { resolve, trust } = runtime;
  // All other names lead there, too. The school's certificate does not include them, and no other server is asked.
  Object.assign(runtimeConfig, { trust, resolve: { ...resolve, '*.test': Object.values(resolve ?? {})[0] } });
  afterAll(async () => {
    await school.close();
    await rm(folder, { recursive: true });
  });
  return school;
}

export interface CookieStore {
  /** In the order in which they were set. */
  cookies: Cookie[];
  /** If set, every access fails with this error. */
  failure?: Error;
  /** If set, no page exists yet, so every access waits. */
  isStarting?: boolean;
}

/** Replaces the browser's cookies, for which a browser would be needed. */
export function cookieStore(): CookieStore {
  const store: CookieStore = { cookies: [] };
  const isFor = (url: string) => (cookie: Cookie) =>
    `.${new URL(url).hostname}`.endsWith(`.${cookie.domain.replace(/^\./, '')}`);
  const use = async <Value>(work: () => Value): Promise<Value> => {
    if (store.failure) throw store.failure;
    if (store.isStarting) await new Promise(() => {});
    return work();
  };
  const without = (url: string, name: string) =>
    store.cookies.filter((cookie) => cookie.name !== name || !isFor(url)(cookie));
  const cookies = {
    isReady: () => !store.isStarting,
    get: ({ url, name }: { url?: string; name?: string }) =>
      use(() => store.cookies.filter((one) => (!url || isFor(url)(one)) && (!name || one.name === name))),
    set: ({ url, domain = new URL(url).hostname, ...rest }: CookieToSet) =>
      use(() => {
        const cookie = { path: '/', secure: false, httpOnly: false, ...rest, domain };
        if (!isFor(url)(cookie)) throw new Error(`the browser refused the cookie ${rest.name}`);
        store.cookies = store.cookies.filter((one) => one.name !== cookie.name || one.domain !== cookie.domain);
        if ((cookie.expires ?? Infinity) > Date.now() / 1000) store.cookies.push(cookie);
      }),
    remove: (url: string, name: string) => use(() => void (store.cookies = without(url, name))),
  };
  Object.assign(host, { session: { cookies } });
  return store;
}
