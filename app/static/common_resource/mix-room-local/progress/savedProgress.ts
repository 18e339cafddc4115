// How far the pupil has come: the position in the page's storage, and with the watched share in the client's record.
import { executeHostMethod } from '@kit/classroom/kcef';
import { END_SECONDS } from '@kit/playback/lessons';
import { OfflineHostMethod } from '../hostMethods';
import { CommonData } from '../lesson/CommonData';
import { $toast } from '../notices';
import { log } from './log';
import type { Playback } from './usePlayback';

const WHOLE = 100;
/** A lesson that was once watched to its end stays watched whole, also if the pupil goes back in it. */
let isWhole = false;

const positionKey = (): string => [CommonData.getCourseId(), CommonData.getLessonId(), CommonData.getUid()].join('-');

/**
 * Returns whole seconds. A position outside of the lesson would end it at once and count it as watched. The client's
 * record comes first: the browser may write the page's storage a minute late, and a crash then loses the last changes.
 */
export function savedPosition(length: number): number {
  const saved = CommonData.getPlayPosition() ?? localStorage.getItem(positionKey()) ?? 0;
  const position = Math.trunc(Number(saved));
  if (position >= 0 && position <= length) return position;
  log.warn('保存的播放位置无效', saved);
  $toast('没有找到上次的播放位置，将从头播放');
  return 0;
}

export function savePosition(position: number): void {
  localStorage.setItem(positionKey(), String(position));
}

/** Returns the record that the client gets. */
export function saveProgress({ currentDuration, maxDuration, isFinishLesson }: Playback['state']): object {
  const isAtEnd = maxDuration > 0 && maxDuration - currentDuration <= END_SECONDS;
  isWhole ||= isFinishLesson || isAtEnd || CommonData.getPlayProgress() === WHOLE;
  const record = {
    uid: CommonData.getUid(),
    id: CommonData.getId(),
    // The last minutes of a long lesson must not be rounded up to all of it.
    playProgress: isWhole ? WHOLE : Math.min(WHOLE - 1, Math.ceil((100 * currentDuration) / maxDuration)),
    playPosition: currentDuration,
  };
  void executeHostMethod(OfflineHostMethod.saveOfflinePlayProgress, record);
  return record;
}
