import { createCachedStore, type StorePort } from '@/enum/commonData/cachedStore';
import type { PrivateMessenger } from '../sharedIPC/privateChannels';

/** The persistent store as pages have it. Values are there without waiting. */
export interface PageLocalData {
  get(name: string): unknown;
  /** Answers true once the value is kept; the page reads it back at once. */
  set(name: string, value?: unknown): Promise<boolean>;
  del(name: string): Promise<boolean>;
}

/** The `expected` keys are fetched together with the first value. */
export function createLocalData(client: PrivateMessenger, expected: readonly string[] = []): PageLocalData {
  let written = Promise.resolve(true);
  const port: StorePort = {
    read: (keys) => client.callSync('localData/read', keys),
    write: (key, value) => {
      written = client.invoke('localData/write', key, value);
    },
    onChange: (listener) => void client.on('localData/changed', listener),
  };
  const store = createCachedStore(port, expected);
  return {
    get: (name) => store.get(name),
    set: (name, value) => {
      // The store keeps no functions.
      store.set(name, typeof value === 'function' ? undefined : value);
      return written;
    },
    del: (name) => {
      const removed = client.invoke('localData/remove', name);
      store.forget();
      return removed;
    },
  };
}
