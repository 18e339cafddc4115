// The lessons of a course as the download page lists them.
import { CacheStatus } from '@kit/playback/lessons';
import { formatTimestamp, weekdayChar } from '../lessons/formatTimestamp';

/** A row of the service's answer. Any field may be missing. */
export interface LessonVideoRow {
  lessonInfo: {
    lessonId: number;
    lessonTitle?: string;
    mainTeacherName?: string;
    /** Seconds since 1970. */
    startTime?: number;
    /** Set for the kinds of room whose recordings can be downloaded. */
    isRhLesson?: number;
  };
  videoInfo?: { downloadVideoByte?: number; videoExpire?: number; videoTimeLength?: number };
  screenConfig?: { screenSwitch?: number };
}

/** A row that names no lesson cannot be downloaded. */
export const isLesson = (row: Partial<LessonVideoRow>): row is LessonVideoRow => Boolean(row.lessonInfo?.lessonId);

export interface Row extends LessonVideoRow {
  isExpire: boolean;
  /** A `CacheStatus`, or 0 for a lesson that is not on this machine. */
  cacheStatus: number;
}

export const NOT_LOADED = 0;

export const rowOf = (answer: LessonVideoRow): Row => ({
  ...answer,
  isExpire: Boolean(answer.videoInfo?.videoExpire && answer.videoInfo.videoExpire < Math.round(Date.now() / 1000)),
  cacheStatus: NOT_LOADED,
});

interface Button {
  label: string;
  look: 'normal' | 'downloading' | 'disabled' | 'failed';
}

const buttons: Partial<Record<number, Button>> = {
  [NOT_LOADED]: { label: '下载', look: 'normal' },
  [CacheStatus.downloading]: { label: '下载中', look: 'downloading' },
  [CacheStatus.paused]: { label: '已暂停', look: 'disabled' },
  [CacheStatus.finished]: { label: '已下载', look: 'disabled' },
  [CacheStatus.failed]: { label: '下载', look: 'failed' },
  [CacheStatus.waiting]: { label: '等待中', look: 'disabled' },
  [CacheStatus.diskFull]: { label: '继续下载', look: 'failed' },
};

export function buttonOf({ isExpire, lessonInfo, cacheStatus }: Row): Button | undefined {
  if (isExpire) return { label: '回放已失效', look: 'disabled' };
  if (!lessonInfo.isRhLesson) return { label: '下载', look: 'disabled' };
  return buttons[cacheStatus];
}

export const sizeOf = ({ videoInfo }: Row): string => `${Math.ceil((videoInfo?.downloadVideoByte ?? 0) / 2 ** 20)}MB`;

export function detailOf(row: Row): string {
  const { mainTeacherName = '', startTime = 0 } = row.lessonInfo;
  const day = `${formatTimestamp(1000 * startTime, 'M月D日')} 周${weekdayChar(1000 * startTime)}`;
  const minutes = Math.ceil((row.videoInfo?.videoTimeLength ?? 0) / 60);
  return [mainTeacherName, day, `共${minutes}分钟`, sizeOf(row)].join(' · ');
}
