import type { CachedLesson } from '@kit/playback/lessons';
import { goClassRoom, lessonQuery } from '@kit/playback/openLesson';
import { config } from '../config';
import { GLOBAL_VUE, VERSION_CODE } from '../globals';
import { store } from '../store';

export function playbackAddress(lesson: CachedLesson, isOnline: boolean): string {
  // With a network too: this page lies on disk, and no other player is to be found beside it.
  const player = lesson.isThree ? config.OFFLINE_VOD_URL_TSS : config.OFFLINE_VOD_URL;
  const viewer = { uid: store.uid, versionCode: VERSION_CODE, isOnline };
  return `${player}${lessonQuery(lesson, viewer)}&isNewUILogicKey=1`;
}

/** The lesson of the latest click, looked for when the client has answered: it may have gone meanwhile. */
let wanted: (() => CachedLesson | undefined) | undefined;

GLOBAL_VUE.on('check_is_online', (isOnline) => {
  const lesson = wanted?.();
  wanted = undefined;
  if (lesson) goClassRoom(lesson, config, playbackAddress(lesson, isOnline));
});

export function openLesson(find: () => CachedLesson | undefined): void {
  wanted = find;
  GLOBAL_VUE.emit('checkOnline');
}
