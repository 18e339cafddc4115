import { HomeStorageChannel } from '../../sharedIPC/homeStorage';
import type { PageMessenger } from '../../sharedIPC/messenger';

export interface StorageEntry {
  key: string;
  val: string;
}

/** All of the page's storage, in its order. */
export const storageEntries = (): StorageEntry[] =>
  Array.from({ length: localStorage.length }, (_, index) => {
    const key = localStorage.key(index)!;
    return { key, val: localStorage.getItem(key)! };
  });

/** Before the page's own scripts: what the home window's page before this one has left in its storage. */
export function takeHomeStorage(client: PageMessenger): void {
  const changes = client.callSync(HomeStorageChannel.TAKE) as { key: string; val: string | null }[] | null;
  if (!changes) return;
  for (const { key, val } of changes) {
    if (val === null) localStorage.removeItem(key);
    else localStorage.setItem(key, val);
  }
  client.send(HomeStorageChannel.BEGUN, storageEntries());
}
