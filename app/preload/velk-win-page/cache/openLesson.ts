import type { CachedLesson } from '@kit/playback/lessons';
import { goClassRoom, lessonQuery } from '@kit/playback/openLesson';
import { conf } from '../shell/conf';
import { eventBus } from '../shell/eventBus';
import { homeAppStore } from '../shell/store';
import { isSchoolAddress } from '../shell/utils';
import { uid } from './CacheLists';
import { lessonDownloadManager } from './downloadManager';

/** For a lesson without a room of its own. */
export function playerAddress(lesson: CachedLesson, isOnline: boolean): string {
  const { isThree, isMvpCourse, mvpPlaybackUrl = '' } = lesson;
  const offline = isThree ? conf.OFFLINE_VOD_URL_TSS : conf.OFFLINE_VOD_URL;
  const online = isMvpCourse === 1 && isSchoolAddress(mvpPlaybackUrl) ? mvpPlaybackUrl : conf.VOD_URL;
  const viewer = { uid: uid(), versionCode: homeAppStore.getters.versionCode, isOnline };
  return (isOnline ? online : offline) + lessonQuery(lesson, viewer);
}

/** The running download is paused for it, and stays so. */
export async function openLesson(find: () => CachedLesson | undefined): Promise<void> {
  eventBus.$emit('showLivingLoading', true);
  try {
    if (lessonDownloadManager.isDownloading) await lessonDownloadManager.stopDownload();
    const lesson = find();
    if (!lesson) throw new Error('the lesson is gone');
    goClassRoom(lesson, conf, playerAddress(lesson, navigator.onLine));
  } catch (error) {
    console.warn('openLesson', error);
    eventBus.$emit('showLivingLoading', false);
  }
}
