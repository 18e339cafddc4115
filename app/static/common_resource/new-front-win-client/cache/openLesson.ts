import type { CachedLesson } from '@kit/playback/lessons';
import { StorageKey, store as keep } from '@kit/playback/storage';
import { config } from '../config';
import { GLOBAL_VUE, VERSION_CODE } from '../globals';
import { store } from '../store';

/** The client and the players read it: the keys keep their order. */
export function playbackAddress(lesson: CachedLesson, isOnline: boolean): string {
  const { path, lessonId, title, courseId, isThree = 0 } = lesson;
  const pairs = {
    lessonVideo: path,
    lessonId,
    lessonName: title,
    courseId,
    versionCode: VERSION_CODE,
    ...(!isOnline && { isThree }),
    uid: store.uid,
    isNewUILogicKey: 1,
  };
  const query = Object.entries(pairs).map(([key, value]) => `&${key}=${encodeURIComponent(value ?? '')}`);
  // With a network too: this page lies on disk, and no other player is to be found beside it.
  return (isThree ? config.OFFLINE_VOD_URL_TSS : config.OFFLINE_VOD_URL) + query.join('');
}

function goClassRoom(lesson: CachedLesson, isOnline: boolean): void {
  keep(StorageKey.opening, lesson);
  const { integrateRoomCheck, isMvpCourse, uid, id, bizLine } = lesson;
  if (integrateRoomCheck === 1) {
    const request = { offline: true, url: config.OFFLINE_MIX_URL, uid, id, bizLine };
    config.KCefClient.invokeMethod('GoClassRoom', JSON.stringify(request));
    return;
  }
  const { mvpPlayBack, commonPlayback } = config.GO_CLASSROOM_TYPE;
  const roomType = isMvpCourse === 1 ? mvpPlayBack : commonPlayback;
  config.KCefClient.invokeMethod('GoClassRoom', playbackAddress(lesson, isOnline), roomType);
}

/** The lesson of the latest click, looked for when the client has answered: it may have gone meanwhile. */
let wanted: (() => CachedLesson | undefined) | undefined;

GLOBAL_VUE.on('check_is_online', (isOnline) => {
  const lesson = wanted?.();
  wanted = undefined;
  if (lesson) goClassRoom(lesson, isOnline);
});

export function openLesson(find: () => CachedLesson | undefined): void {
  wanted = find;
  GLOBAL_VUE.emit('checkOnline');
}
