import type { StorageChange } from '../sharedIPC/privateChannels';

export interface StorageEntry {
  key: string;
  val: string;
}

/** Characters that must be free for what the built-in pages store later, such as the pupil's place in a lesson. */
const ROOM = 2 ** 18;

/** Returns all entries of the page's storage, in their order. */
export const storageEntries = (): StorageEntry[] =>
  Array.from({ length: localStorage.length }, (_, index) => {
    const key = localStorage.key(index)!;
    return { key, val: localStorage.getItem(key)! };
  });

export function change(changes: readonly StorageChange[]): void {
  for (const { key, val } of changes) {
    if (val === null) localStorage.removeItem(key);
    else localStorage.setItem(key, val);
  }
}

/** Returns false if there is no room for the changes, or for what comes after them. */
function changeWithRoom(changes: readonly StorageChange[]): boolean {
  const key = 'client_room_for_more';
  try {
    change(changes);
    localStorage.setItem(key, ' '.repeat(ROOM));
    return true;
  } catch {
    return false;
  } finally {
    localStorage.removeItem(key);
  }
}

/** Returns all entries, first those that are not in the changes, and of both kinds the largest first. */
function leastNeeded(changes: readonly StorageChange[]): StorageEntry[] {
  const given = new Set(changes.map(({ key }) => key));
  return storageEntries().sort(
    (one, other) => Number(given.has(one.key)) - Number(given.has(other.key)) || other.val.length - one.val.length,
  );
}

/**
 * Makes the changes in a built-in page. Course-ware has the same storage, where games keep what pupils have reached, and
 * a game may have filled it. Then as many entries go as the built-in pages need room.
 */
export function changeBuiltIn(changes: readonly StorageChange[]): void {
  let wanted = changes;
  let entries: StorageEntry[] | undefined;
  while (!changeWithRoom(wanted)) {
    entries ??= leastNeeded(changes);
    if (entries.length === 0) return;
    const gone = new Set<string>();
    for (let freed = 0; freed < ROOM && entries.length > 0;) {
      const { key, val } = entries.shift()!;
      localStorage.removeItem(key);
      gone.add(key);
      freed += key.length + val.length;
    }
    // An earlier offline page may have handed a game's entries on.
    wanted = wanted.filter(({ key }) => !gone.has(key));
  }
}

/** Called in each window with a built-in page that stores something, before its first script. */
export const makeRoom = (): void => changeBuiltIn([]);
