import { HomeStorageChannel } from '../../sharedIPC/homeStorage';
import { LOCAL_ORIGIN } from '../../sharedIPC/localAddress';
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

/** How far lessons have been watched, by lesson and room. */
const WATCHED = 'vod_player_record_list';

/** The built-in players write it beside the offline page: what they have noted is newer than the online page's copy. */
function withOwnPositions(given: string): string {
  try {
    return JSON.stringify({ ...JSON.parse(given), ...JSON.parse(localStorage.getItem(WATCHED) ?? '{}') });
  } catch {
    return given;
  }
}

/** Before the page's own scripts: what the home window's page before this one has left in its storage. */
export function takeHomeStorage(client: PageMessenger): void {
  const changes = client.callSync(HomeStorageChannel.TAKE) as { key: string; val: string | null }[] | null;
  if (!changes) return;
  const isBuiltIn = location.origin === LOCAL_ORIGIN;
  for (const { key, val } of changes) {
    if (val === null) localStorage.removeItem(key);
    else localStorage.setItem(key, key === WATCHED && isBuiltIn ? withOwnPositions(val) : val);
  }
  client.send(HomeStorageChannel.BEGUN, storageEntries());
}
