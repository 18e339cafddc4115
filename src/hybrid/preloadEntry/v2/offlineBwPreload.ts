// Runs in the player of downloaded lessons before its scripts.
import { waitingLesson } from '@/enum/storeKeys';
import type { PageLocalData } from '../../render/localData';
import { krvPlayerOf } from '../../render/media/krvPlayer';
import { write } from '../../render/pageConsole';
import { outgrowStorage } from '../../render/pageStorage';
import { setUp } from '../../render/v2/members';
import { createPageObjects } from '../../render/v2/pageObjects';
import type { PageMessenger } from '../../sharedIPC/messenger';

declare const client: PageMessenger;

interface Lesson {
  id?: string | null;
  /** Which player the school has chosen for lessons. */
  WinStuKrtc2NewPlayer?: unknown;
  [more: string]: unknown;
}

/** Returns the stored record of the lesson that the page's address names. Throws if there is none. */
function offlineLesson(localData: PageLocalData, address: URLSearchParams): Lesson {
  const [uid, id] = [address.get('uid'), address.get('id')];
  const ofPupil = `OFFLINE_CACHE_DATA.${uid}`;
  // With all lessons, the player would open half a second later. But a key cannot name an id that contains a dot.
  const lesson = id?.includes('.')
    ? (localData.get(ofPupil) as Record<string, Lesson> | undefined)?.[id]
    : (localData.get(`${ofPupil}.${id}`) as Lesson | undefined);
  const switches = localData.get('GRAY_CONFIG') as Record<string, unknown> | undefined;
  if (!lesson) throw new Error(`no lesson ${id} of ${uid}`);
  // Earlier clients have not added this to lessons that an earlier home application had finished.
  const left = localData.get(waitingLesson(uid, id)) as object | undefined;
  const extInfo = { ...left, ...(lesson.extInfo as object) };
  return { ...lesson, extInfo, id, WinStuKrtc2NewPlayer: switches?.WinStuKrtc2NewPlayer || 0 };
}

setUp('bw挂载出错', () => {
  write('start preload inject', location.href);
  const { localData, invoke, system, monitor } = createPageObjects(client);
  window.ZI2Dodeve = {
    extInfo: offlineLesson(localData, new URLSearchParams(location.search)),
    get KRVPLAYER() {
      return krvPlayerOf(client, invoke);
    },
    system,
    monitor,
    invokeMethod: invoke,
    __container__: 'browserWindow',
  };
  if (window.top === window) outgrowStorage(client);
  write('bw preload init done');
});
