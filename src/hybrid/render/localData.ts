import { createCachedStore, type StorePort } from '@/enum/commonData/cachedStore';
import type { PrivateMessenger } from '../sharedIPC/privateChannels';

/** The persistent store for pages, which read it without waiting. */
export interface PageLocalData {
  get(name: string): unknown;
  /** Resolves with true when the value is stored. The page can read it back immediately. */
  set(name: string, value?: unknown): Promise<boolean>;
  del(name: string): Promise<boolean>;
}

/** Fetches the `expected` keys together with the first value that is read. */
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
      // Functions cannot be stored.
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
