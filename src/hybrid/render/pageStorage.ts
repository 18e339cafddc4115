// The built-in pages share their storage with course-ware, where games keep what pupils have reached. A game may fill it.
// So course-ware holds some room, which the built-in pages take.
import { LOCAL_ORIGIN } from '../sharedIPC/localAddress';
import type { StorageChange } from '../sharedIPC/privateChannels';

export interface StorageEntry {
  key: string;
  val: string;
}

const HELD = 'client_room';
/** In characters. The browser's limit is about five million. */
const ROOM = 2 ** 17;

/** Called in course-ware, before its scripts. If less is free, it holds that. */
export function holdRoom(): void {
  if (location.origin !== LOCAL_ORIGIN || localStorage.getItem(HELD)) return;
  for (let [held, size] = ['', ROOM]; size >= 1 && held.length < ROOM; size /= 2) {
    const more = held + ' '.repeat(size);
    try {
      localStorage.setItem(HELD, more);
      held = more;
    } catch {
      // Half of it may fit.
    }
  }
}

/** Called in each window with a built-in page that stores something, before its first script. */
export const takeRoom = (): void => localStorage.removeItem(HELD);

/** Returns all entries of the page's storage, in their order. */
export const storageEntries = (): StorageEntry[] =>
  Array.from({ length: localStorage.length }, (_, index) => {
    const key = localStorage.key(index)!;
    return { key, val: localStorage.getItem(key)! };
  }).filter(({ key }) => key !== HELD);

export function change(changes: readonly StorageChange[]): void {
  for (const { key, val } of changes) {
    if (val === null) localStorage.removeItem(key);
    else localStorage.setItem(key, val);
  }
}

/** Makes the changes in a built-in page. If there is not enough room, the largest entries are left out. */
export function changeBuiltIn(changes: readonly StorageChange[]): void {
  takeRoom();
  // Of several changes of an entry, the last one counts.
  const last = [...new Map(changes.map((one) => [one.key, one])).values()];
  const sizeOf = ({ val }: StorageChange): number => val?.length ?? -1;
  for (const one of last.sort((a, b) => sizeOf(a) - sizeOf(b))) {
    try {
      change([one]);
    } catch (error) {
      console.warn(`no room for ${one.key}`, error);
    }
  }
}
