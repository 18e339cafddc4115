import { keptEntries, KeptEntry, ofPresentPupil } from '@/enum/storeKeys';
import { LOCAL_ORIGIN } from '../../sharedIPC/localAddress';
import type { PageMessenger } from '../../sharedIPC/messenger';
import type { StorageChange } from '../../sharedIPC/privateChannels';
import { change, outgrowStorage, recallUnstored, storageEntries } from '../pageStorage';
import type { InvokeMethodBody } from './invokeMethods';
import type { KCefClient } from './KCefClient';

/** Players save their position every second, which would be too often. */
const POSITIONS_EVERY_MS = 5000;

const isLocal = location.origin === LOCAL_ORIGIN;
const make = (changes: StorageChange[] | null): void => change(changes ?? []);

/**
 * The client keeps some entries itself. This sends them whenever this page, or another page of its origin, has changed
 * them. Returns a function that sends them immediately.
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

/** After a sign-in, the page goes on only when its storage has this pupil's places in lessons. */
function changeWithPupil(client: PageMessenger, methods: InvokeMethodBody): void {
  const { Login } = methods;
  methods.Login = (tel, uid, ...more) => {
    Login(tel, uid, ...more);
    const places = storageEntries().filter(({ key }) => ofPresentPupil.includes(key));
    if (uid) make(client.callSync('homeStorage/pupil', `${uid as string | number}`, places));
  };
}

/**
 * Gives a page of the home window the storage of the page before it. Must run before the page's own scripts. Returns a
 * function that hands the whole storage to the client.
 */
export function openHomeStorage(
  client: PageMessenger,
  api: Pick<KCefClient, 'invokeMethod'>,
  methods: InvokeMethodBody,
): () => void {
  const isTop = window.top === window;
  const isHomePage = isTop && client.values.isHomePage === true;
  if (isTop && isLocal) outgrowStorage(client);
  if (isHomePage) {
    make(client.callSync('homeStorage/take'));
    if (isLocal) client.send('homeStorage/begun', storageEntries());
    changeWithPupil(client, methods);
  }
  // The built-in players may still be open when the school is back and the offline page is gone.
  const give = isHomePage || (isTop && isLocal) ? keepEntries(api) : undefined;
  if (isHomePage) {
    client.on('OnExitVideoShow', () => {
      give?.();
      if (isLocal) recallUnstored(client);
      make(client.callSync('homeStorage/kept'));
    });
  }
  return () => {
    give?.();
    api.invokeMethod('krvLocalStorage', storageEntries());
  };
}
