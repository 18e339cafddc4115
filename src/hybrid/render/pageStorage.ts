// The built-in pages share their storage with course-ware, where games keep what pupils have reached. A game may fill it.
import { LOCAL_ORIGIN } from '../sharedIPC/localAddress';
import type { PageMessenger } from '../sharedIPC/messenger';
import type { StorageChange } from '../sharedIPC/privateChannels';

export interface StorageEntry {
  key: string;
  val: string;
}

type Messenger = Pick<PageMessenger, 'callSync' | 'send'>;

/** What the built-in pages could not store. */
let unstored = new Map<string, string>();

/** Call this when another built-in page may have stored something. */
export function recallUnstored(client: Messenger): void {
  unstored = new Map(client.callSync('homeStorage/unstored'));
}

/**
 * Lets the built-in pages go on if the storage is full. What finds no room there stays in the client's memory, where the
 * next of them finds it: the offline page leaves the players a lesson in this way. Call this before the page's first
 * script.
 */
export function outgrowStorage(client: Messenger): void {
  // Games have to hear that there is no room.
  if (!location.href.startsWith(`${LOCAL_ORIGIN}/static/`)) return;
  recallUnstored(client);
  const forget = (key: string): void => {
    if (unstored.delete(key)) client.send('homeStorage/outgrown', key);
  };
  const { prototype } = Storage;
  const getItem = Reflect.get(prototype, 'getItem');
  const setItem = Reflect.get(prototype, 'setItem');
  const removeItem = Reflect.get(prototype, 'removeItem');
  Object.assign(prototype, {
    getItem(this: Storage, key: string): string | null {
      return (this === localStorage ? unstored.get(key) : undefined) ?? getItem.call(this, key);
    },
    setItem(this: Storage, key: string, val: string): void {
      try {
        setItem.call(this, key, val);
        if (this === localStorage) forget(key);
      } catch (error) {
        if (this !== localStorage) throw error;
        unstored.set(key, String(val));
        client.send('homeStorage/outgrown', key, String(val));
      }
    },
    removeItem(this: Storage, key: string): void {
      if (this === localStorage) forget(key);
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
