/*
 * Builds the Chinese text lines for lessons and courses from their raw fields. Times in seconds
 * become dates through `atSchool`, and `joined` then leaves out whatever is missing. This import
 * registers the locale that `formatDate` selects; without it, weekdays would not come out in
 * Chinese.
 */
import 'dayjs/locale/zh-cn';
import { sumBy } from 'lodash-es';
import { atSchool } from '../../schoolClock';
import { type CachedCourse, type CachedLesson, megabytesOf } from '../lessons';

const formatDate = (seconds: number, form: string): string =>
  atSchool(1000 * seconds)
    .locale('zh-cn')
    .format(form);

/**
 * Rounds up, so 61 seconds count as 2 minutes.
 */
const getVideoTime = (seconds: number): number => Math.ceil(seconds / 60);

/**
 * Drops undefined, 0 and "" alike, so a missing part leaves no stray separator.
 */
const joined = (parts: unknown[], between: string): string => parts.filter(Boolean).join(between);

export const titleOf = ({ lessonTitle, title }: CachedLesson): string => lessonTitle || title || '';

export function lessonLine(lesson: CachedLesson, weekday = 'dddd'): string {
  const { mainTeacherName, startTime, videoTimeLength } = lesson;
  const date = startTime && formatDate(startTime, `MM月DD日 ${weekday}`);
  const length = videoTimeLength && `共${getVideoTime(videoTimeLength)}分钟`;
  return joined([mainTeacherName, date, length, `${megabytesOf(lesson)}MB`], ' · ');
}

export function courseLine({ mainTeacherName, courseStartTime, courseStopTime }: CachedCourse): string {
  // Without a start the stop time is ignored too; without a stop, the start stands alone.
  const days = courseStartTime ? [courseStartTime, courseStopTime] : [];
  const term = days.map((day) => day && formatDate(day, 'MM月DD日'));
  return joined([mainTeacherName, joined(term, ' - ')], ' · ');
}

export function courseAmount({ lessons, courseSize }: CachedCourse): string {
  // Sizes may be text: "12", 30 and a missing one add up to 42.
  const totalSize = sumBy(lessons, ({ VideoSize }) => Number(VideoSize) || 0);
  return `已缓存${lessons.length}/${courseSize ?? lessons.length}章 共${totalSize}MB`;
}
