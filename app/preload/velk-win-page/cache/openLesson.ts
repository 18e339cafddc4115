import { type CachedLesson, MIXED_ROOM } from '@kit/playback/lessons';
import { goClassRoom, lessonQuery } from '@kit/playback/openLesson';
import { conf } from '../shell/conf';
import { eventBus } from '../shell/eventBus';
import { homeAppStore } from '../shell/store';
import { isSchoolAddress } from '../shell/utils';
import { uid } from './CacheLists';
import { lessonDownloadManager } from './downloadManager';

/** A line that is down leaves the question without an answer. */
const PATIENCE_MS = 3000;

const query = (lesson: CachedLesson, isOnline: boolean): string =>
  lessonQuery(lesson, { uid: uid(), versionCode: homeAppStore.getters.versionCode, isOnline });

/** For a lesson without a room of its own: the school's player, which knows more of it, or else the built-in one. */
export async function playerAddress(lesson: CachedLesson): Promise<string> {
  const { isThree, isMvpCourse, mvpPlaybackUrl = '' } = lesson;
  const online = isMvpCourse === 1 && isSchoolAddress(mvpPlaybackUrl) ? mvpPlaybackUrl : conf.VOD_URL;
  const options = { cache: 'no-store', signal: AbortSignal.timeout(PATIENCE_MS) } as const;
  const isThere = await fetch(online, options).then(
    ({ ok }) => ok,
    () => false,
  );
  if (isThere) return online + query(lesson, true);
  return (isThree ? conf.OFFLINE_VOD_URL_TSS : conf.OFFLINE_VOD_URL) + query(lesson, false);
}

/** The running download is paused for it, and stays so. */
export async function openLesson(find: () => CachedLesson | undefined): Promise<void> {
  eventBus.$emit('showLivingLoading', true);
  try {
    if (lessonDownloadManager.isDownloading) await lessonDownloadManager.stopDownload();
    const lesson = find();
    if (!lesson) throw new Error('the lesson is gone');
    goClassRoom(lesson, conf, lesson.integrateRoomCheck === MIXED_ROOM ? '' : await playerAddress(lesson));
  } catch (error) {
    console.warn('openLesson', error);
    eventBus.$emit('showLivingLoading', false);
  }
}
