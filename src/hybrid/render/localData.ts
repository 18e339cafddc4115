import { createCachedStore, type StorePort } from '@/enum/commonData/cachedStore';
import type { PageMessenger } from '../sharedIPC/messenger';
import { StoreChannel } from '../sharedIPC/store';

/** The persistent store as pages have it. Values are there without waiting. */
export interface PageLocalData {
  get(name: string): unknown;
  /** Answers true once the value is kept; the page reads it back at once. */
  set(name: string, value?: unknown): Promise<boolean>;
  del(name: string): Promise<boolean>;
}

/** The `expected` keys are fetched together with the first value. */
export function createLocalData(client: PageMessenger, expected: readonly string[] = []): PageLocalData {
  let written: Promise<unknown> = Promise.resolve(true);
  const port: StorePort = {
    read: (keys) => client.callSync(StoreChannel.READ, keys) as unknown[],
    write: (key, value) => {
      written = client.invoke(StoreChannel.WRITE, key, value);
    },
    onChange: (listener) => void client.on(StoreChannel.CHANGED, (key) => listener(key as string)),
  };
  const store = createCachedStore(port, expected);
  return {
    get: (name) => store.get(name),
    set: (name, value) => {
      // The store keeps no functions.
      store.set(name, typeof value === 'function' ? undefined : value);
      return written as Promise<boolean>;
    },
    del: (name) => {
      const removed = client.invoke(StoreChannel.REMOVE, name) as Promise<boolean>;
      store.forget();
      return removed;
    },
  };
}
