import { type CachedLesson, playbackOf } from '@kit/playback/lessons';
import { goClassRoom, lessonQuery } from '@kit/playback/openLesson';
import { isSchoolAddress } from '@kit/school';
import { conf } from '../shell/conf';
import { eventBus } from '../shell/eventBus';
import { homeAppStore } from '../shell/store';
import { uid } from './CacheLists';
import { lessonDownloadManager } from './downloadManager';
import { resolveRouteUrl } from './resolveRouteUrl';

/** How long the school's player may take to answer. Without a working connection it might never do so. */
const PATIENCE_MS = 3000;

const query = (lesson: CachedLesson, isOnline: boolean): string =>
  lessonQuery(lesson, { uid: uid(), versionCode: homeAppStore.getters.versionCode, isOnline });

/**
 * Returns the player for a lesson without a room of its own: the school's, which knows more about the lesson, or the
 * built-in one if the school's cannot be reached.
 */
export async function playerAddress(lesson: CachedLesson): Promise<string> {
  const { hasOwnPlayer, builtInPlayer } = playbackOf(lesson);
  const ownPlayer = resolveRouteUrl(lesson.mvpPlaybackUrl || '');
  const online = hasOwnPlayer && isSchoolAddress(ownPlayer) ? ownPlayer : conf.VOD_URL;
  const options = { cache: 'no-store', signal: AbortSignal.timeout(PATIENCE_MS) } as const;
  const isThere = await fetch(online, options).then(
    ({ ok }) => ok,
    () => false,
  );
  if (isThere) return online + query(lesson, true);
  return conf[builtInPlayer] + query(lesson, false);
}

/** Opens a lesson. The running download is paused, and stays paused. */
export async function openLesson(find: () => CachedLesson | undefined): Promise<void> {
  eventBus.$emit('showLivingLoading', true);
  try {
    if (lessonDownloadManager.isDownloading) await lessonDownloadManager.stopDownload();
    const lesson = find();
    if (!lesson) throw new Error('the lesson is gone');
    goClassRoom(lesson, conf, playbackOf(lesson).inMixedRoom ? '' : await playerAddress(lesson));
  } catch (error) {
    console.warn('openLesson', error);
    eventBus.$emit('showLivingLoading', false);
  }
}
