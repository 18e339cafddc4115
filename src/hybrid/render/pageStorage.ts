import type { PageMessenger } from '../sharedIPC/messenger';
import type { StorageChange } from '../sharedIPC/privateChannels';

export interface StorageEntry {
  key: string;
  val: string;
}

/** What this page knows although there is no room for it in its storage. */
const held = new Map<string, string>();

/**
 * The built-in pages share their storage with course-ware, where games keep what pupils have reached. A game may have filled
 * it. Then the client holds what built-in pages store, for all of them, until it ends. Call this before a page's scripts.
 */
export function openStorage(client: Pick<PageMessenger, 'callSync' | 'send'>): void {
  const known = client.callSync('pageStorage/held');
  // Course-ware has the storage as it is.
  if (!known) return;
  for (const { key, val } of known) held.set(key, val);
  const plain = Object.getOwnPropertyDescriptors(Storage.prototype);
  const [get, set, remove] = [plain.getItem.value!, plain.setItem.value!, plain.removeItem.value!];
  const free = (key: string): void => {
    if (held.delete(key)) client.send('pageStorage/hold', { key, val: null });
  };
  Object.assign(Storage.prototype, {
    getItem(this: Storage, key: string): string | null {
      return (this === localStorage ? held.get(String(key)) : undefined) ?? get.call(this, key);
    },
    setItem(this: Storage, key: string, value: string): void {
      try {
        set.call(this, key, value);
        if (this === localStorage) free(String(key));
      } catch (error) {
        if (this !== localStorage) throw error;
        // The next page must not find the old value.
        remove.call(this, key);
        const entry = { key: String(key), val: String(value) };
        held.set(entry.key, entry.val);
        client.send('pageStorage/hold', entry);
      }
    },
    removeItem(this: Storage, key: string): void {
      remove.call(this, key);
      if (this === localStorage) free(String(key));
    },
  });
}

/** Returns all entries of the page's storage, in their order. */
export const storageEntries = (): StorageEntry[] => [
  ...Array.from({ length: localStorage.length }, (_, index) => {
    const key = localStorage.key(index)!;
    return { key, val: localStorage.getItem(key)! };
  }),
  ...Array.from(held, ([key, val]) => ({ key, val })),
];

export function change(changes: readonly StorageChange[]): void {
  for (const { key, val } of changes) {
    if (val === null) localStorage.removeItem(key);
    else localStorage.setItem(key, val);
  }
}
