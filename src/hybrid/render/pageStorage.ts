// The built-in pages share their storage with course-ware, where games keep what pupils have reached. A game may fill it.
import { LOCAL_ORIGIN } from '../sharedIPC/localAddress';
import type { StorageChange } from '../sharedIPC/privateChannels';

export interface StorageEntry {
  key: string;
  val: string;
}

/** What this page could not store. */
const unstored = new Map<string, string>();

/**
 * Lets a built-in page go on if the storage is full. What finds no room there stays in the page's memory, and the client
 * keeps what has to last. Call this before the page's first script.
 */
export function outgrowStorage(): void {
  // Games have to hear that there is no room.
  if (!location.href.startsWith(`${LOCAL_ORIGIN}/static/`)) return;
  const { prototype } = Storage;
  const getItem = Reflect.get(prototype, 'getItem');
  const setItem = Reflect.get(prototype, 'setItem');
  const removeItem = Reflect.get(prototype, 'removeItem');
  Object.assign(prototype, {
    getItem(this: Storage, key: string): string | null {
      return (this === localStorage ? unstored.get(key) : undefined) ?? getItem.call(this, key);
    },
    setItem(this: Storage, key: string, val: string): void {
      if (this === localStorage) unstored.delete(key);
      try {
        setItem.call(this, key, val);
      } catch (error) {
        if (this !== localStorage) throw error;
        unstored.set(key, String(val));
      }
    },
    removeItem(this: Storage, key: string): void {
      if (this === localStorage) unstored.delete(key);
      removeItem.call(this, key);
    },
  });
}

/** Returns all entries of the page's storage, in their order. */
export function storageEntries(): StorageEntry[] {
  const stored = Array.from({ length: localStorage.length }, (_, index) => localStorage.key(index)!);
  return [...new Set([...stored, ...unstored.keys()])].map((key) => ({ key, val: localStorage.getItem(key)! }));
}

export function change(changes: readonly StorageChange[]): void {
  for (const { key, val } of changes) {
    if (val === null) localStorage.removeItem(key);
    else localStorage.setItem(key, val);
  }
}
