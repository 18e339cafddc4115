import { type CachedLesson, playbackOf } from '@kit/playback/lessons';
import { goClassRoom, lessonQuery } from '@kit/playback/openLesson';
import { config } from '../config';
import { GLOBAL_VUE, VERSION_CODE } from '../globals';
import { store } from '../store';

export function playbackAddress(lesson: CachedLesson, isOnline: boolean): string {
  // Even with a network, this page can only open the players that are on disk beside it.
  const player = config[playbackOf(lesson).builtInPlayer];
  const viewer = { uid: store.uid, versionCode: VERSION_CODE, isOnline };
  return `${player}${lessonQuery(lesson, viewer)}&isNewUILogicKey=1`;
}

/** Finds the lesson that was clicked first. Called after the client's answer, when the lesson may have been deleted. */
let wanted: (() => CachedLesson | undefined) | undefined;

GLOBAL_VUE.on('check_is_online', (isOnline) => {
  const lesson = wanted?.();
  wanted = undefined;
  if (lesson) goClassRoom(lesson, config, playbackAddress(lesson, isOnline));
});

export function openLesson(find: () => CachedLesson | undefined): void {
  wanted ??= find;
  GLOBAL_VUE.emit('checkOnline');
}
