// How far the pupil has come: the position in the page's storage, the watched share in the client's record.
import { executeHostMethod } from '@kit/classroom/kcef';
import { CommonData } from '../lesson/CommonData';
import { $toast } from '../notices';
import { log } from './log';

const positionKey = (): string => [CommonData.getCourseId(), CommonData.getLessonId(), CommonData.getUid()].join('-');

/** Returns whole seconds. A position outside of the lesson would end it at once and count it as watched. */
export function savedPosition(length: number): number {
  const text = localStorage.getItem(positionKey()) ?? '0';
  const position = Math.trunc(Number(text));
  if (position >= 0 && position <= length) return position;
  log.warn('保存的播放位置无效', text);
  $toast('没有找到上次的播放位置，将从头播放');
  return 0;
}

export function savePosition(position: number): void {
  localStorage.setItem(positionKey(), String(position));
}

export function saveShare(position: number, length: number, isFinished: boolean): void {
  const playProgress = isFinished ? 100 : Math.ceil((100 * position) / length);
  const record = { uid: CommonData.getUid(), id: CommonData.getId(), playProgress };
  log.info('ExitClassRoom currentDuration', position, length);
  log.info('ExitClassRoom saveOfflinePlayProgress', JSON.stringify(record));
  void executeHostMethod('saveOfflinePlayProgress', record);
}
