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

function changeWithRoom(changes: readonly StorageChange[]): boolean {
  const key = 'room';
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

/**
 * Makes the changes in a built-in page. Course-ware has the same storage, where games keep what pupils have reached, and
 * a game may have filled it. So if there is no room, the largest entries go, first of all those that are not in the
 * changes.
 */
export function changeBuiltIn(changes: readonly StorageChange[]): void {
  let wanted = changes;
  if (changeWithRoom(wanted)) return;
  const given = new Set(changes.map(({ key }) => key));
  const dispensable = storageEntries().sort(
    (one, other) => Number(given.has(one.key)) - Number(given.has(other.key)) || other.val.length - one.val.length,
  );
  while (dispensable.length > 0 && !changeWithRoom(wanted)) {
    const gone = new Set<string>();
    for (let freed = 0; freed < ROOM && dispensable.length > 0;) {
      const { key, val } = dispensable.shift()!;
      localStorage.removeItem(key);
      gone.add(key);
      freed += key.length + val.length;
    }
    wanted = wanted.filter(({ key }) => !gone.has(key));
  }
}

/** Called in each window with a built-in page that stores something, before its first script. */
export const makeRoom = (): void => changeBuiltIn([]);
