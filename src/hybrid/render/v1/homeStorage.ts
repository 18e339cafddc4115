import { keptEntries, KeptEntry } from '@/enum/storeKeys';
import { LOCAL_ORIGIN } from '../../sharedIPC/localAddress';
import type { PageMessenger } from '../../sharedIPC/messenger';
import type { StorageChange } from '../../sharedIPC/privateChannels';
import type { KCefClient } from './KCefClient';

interface StorageEntry {
  key: string;
  val: string;
}

/** Players note their position each second. */
const POSITIONS_EVERY_MS = 5000;

/** All of the page's storage, in its order. */
const storageEntries = (): StorageEntry[] =>
  Array.from({ length: localStorage.length }, (_, index) => {
    const key = localStorage.key(index)!;
    return { key, val: localStorage.getItem(key)! };
  });

const isLocal = location.origin === LOCAL_ORIGIN;

function change(changes: StorageChange[] | null): void {
  for (const { key, val } of changes ?? []) {
    if (val === null) localStorage.removeItem(key);
    else localStorage.setItem(key, val);
  }
}

/**
 * Gives the client the entries that it keeps whenever this page, or another one of its origin, has changed them. Returns
 * a function that does so at once.
 */
function keepEntries({ invokeMethod }: Pick<KCefClient, 'invokeMethod'>): () => void {
  const given = new Map(keptEntries.map((name) => [name, localStorage.getItem(name)]));
  let timer: number | undefined;
  const give = (): void => {
    clearTimeout(timer);
    timer = undefined;
    for (const name of keptEntries) {
      const data = localStorage.getItem(name);
      if (data === given.get(name)) continue;
      given.set(name, data);
      invokeMethod('FeStorageLocalData', JSON.stringify({ type: 'writefile', name, data }));
    }
  };
  addEventListener('storage', ({ key }) => {
    if (key === KeptEntry.watched) timer ??= window.setTimeout(give, POSITIONS_EVERY_MS);
    else give();
  });
  addEventListener('pagehide', give);
  return give;
}

/**
 * Before the page's own scripts. The home window's page begins with what the one before it has left in its storage.
 * Returns a function that hands the whole storage over.
 */
export function openHomeStorage(client: PageMessenger, api: Pick<KCefClient, 'invokeMethod'>): () => void {
  const isTop = window.top === window;
  const isHomePage = isTop && client.values.isHomePage === true;
  if (isHomePage) {
    change(client.callSync('homeStorage/take'));
    if (isLocal) client.send('homeStorage/begun', storageEntries());
  }
  // The built-in players outlast the offline page when the school is back.
  const give = isHomePage || (isTop && isLocal) ? keepEntries(api) : undefined;
  if (isHomePage) {
    client.on('OnExitVideoShow', () => {
      give?.();
      change(client.callSync('homeStorage/kept'));
    });
  }
  return () => {
    give?.();
    api.invokeMethod('krvLocalStorage', storageEntries());
  };
}
