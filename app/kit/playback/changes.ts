// How a download manager's lists change when lessons are downloaded, finished and deleted.
import { omit, pick, sortBy } from 'lodash-es';
import {
  type CachedLesson,
  CacheStatus,
  courseFields,
  type Courses,
  HostStatus,
  megabytesOf,
  playbackOf,
} from './lessons';
import { StorageKey, store, storedRecord } from './storage';

/** Sizes are in bytes, the speed in kilobytes per second. */
export interface Progress {
  current: number;
  total: number;
  speed?: number;
}

const speedText = (speed = 0): string => (speed > 1024 ? `${(speed / 1024).toFixed(1)}M` : `${Math.round(speed)}K`);

export function progressed(lesson: CachedLesson, { current, total, speed }: Progress): CachedLesson {
  const size = megabytesOf(lesson);
  const share = total > 0 ? Math.min(current / total, 1) : 0;
  return {
    ...lesson,
    total: size,
    current: (share * size).toFixed(1),
    progress: `${Math.floor(share * 100)}%`,
    speed: speedText(speed),
    cacheStatus: CacheStatus.downloading,
  };
}

const seenStates: (number | undefined)[] = [CacheStatus.downloading, CacheStatus.failed, CacheStatus.diskFull];

const seenFields = ['cacheStatus', 'speed', 'current', 'progress'] as const satisfies (keyof CachedLesson)[];

/** Keeps what the client's records lack or report late: that a lesson is downloading, its progress, why it failed. */
export const withSeen = (lessons: readonly CachedLesson[], before: readonly CachedLesson[]): CachedLesson[] =>
  lessons.map((lesson) => {
    const seen = before.find(({ id }) => id === lesson.id);
    return seenStates.includes(seen?.cacheStatus) ? { ...lesson, ...pick(seen, seenFields) } : lesson;
  });

/** Returns the lesson to download next. Paused lessons come before those that were never started. */
export const nextInLine = (lessons: readonly CachedLesson[]): CachedLesson | undefined =>
  [CacheStatus.paused, CacheStatus.waiting]
    .map((status) => lessons.find(({ cacheStatus }) => cacheStatus === status))
    .find(Boolean);

/** `path` is the lesson's local playlist. It is also put into the room's own entry, where players look for it. */
export const finishedLesson = (lesson: CachedLesson, path: string | undefined): CachedLesson => ({
  ...lesson,
  path,
  files: lesson.files?.map((file) => (file.url === lesson.url ? { ...file, path } : file)),
  cacheStatus: CacheStatus.finished,
  status: HostStatus.finished,
});

export function withFinished(courses: Courses, lesson: CachedLesson): Courses {
  const id = String(lesson.courseId);
  const course = courses[id] ?? { ...pick(lesson, courseFields), lessons: [] };
  const others = course.lessons.filter((one) => one.id !== lesson.id);
  const lessons = sortBy([...others, lesson], ({ lessonId }) => Number(lessonId));
  return { ...courses, [id]: { ...course, lessons } };
}

/** Also forgets how far the lessons were watched, unless `isWatchedKept` says that another list still shows it. */
export function withoutLessons(courses: Courses, ids: readonly string[], isWatchedKept = false): Courses {
  const kept = Object.entries(courses).map(([courseId, course]) => {
    for (const lesson of course.lessons) {
      const { id, lessonId, liveRoomId } = lesson;
      if (isWatchedKept || !ids.includes(id) || playbackOf(lesson).inMixedRoom) continue;
      store(StorageKey.watched, omit(storedRecord(StorageKey.watched), `${lessonId}`, `${lessonId}${liveRoomId}`));
    }
    return [courseId, { ...course, lessons: course.lessons.filter(({ id }) => !ids.includes(id)) }] as const;
  });
  return Object.fromEntries(kept.filter(([, { lessons }]) => lessons.length > 0));
}
