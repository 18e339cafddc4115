// Turns the client's list of kept lessons into what a cache page shows: unfinished ones, and finished ones by course.
import { pick, sumBy, uniqBy } from 'lodash-es';
import { isRecord } from './storage';

export const CacheStatus = { downloading: 1, paused: 2, finished: 3, failed: 4, waiting: 5, diskFull: 6 } as const;

/** What the pupil reads about a download that has failed, by its `CacheStatus`. */
export const downloadFailures: Partial<Record<number, string>> = {
  [CacheStatus.failed]: '下载失败',
  [CacheStatus.diskFull]: '磁盘空间不足，下载失败',
};

/**
 * The `integrateRoomCheck` of a lesson that plays in a mixed room. All others play as a video. The school sends 2 for
 * them, or 0 if they cannot be downloaded.
 */
export const MIXED_ROOM = 1;

/** The client's own `status` of a lesson. */
export const HostStatus = { running: 1, finished: 6 } as const;

/** Seconds. A lesson that stops this close to its end counts as watched. */
export const END_SECONDS = 3;

export interface CourseFields {
  courseName?: string;
  /** How many lessons the course has in all. */
  courseSize?: number;
  mainTeacherName?: string;
  courseStartTime?: number;
  courseStopTime?: number;
  expireFlag?: unknown;
}

/** A record of the client. It also has all fields that the page added when it requested the download. */
export interface CachedLesson extends CourseFields {
  id: string;
  uid?: number | string;
  courseId?: number | string;
  lessonId?: number;
  title?: string;
  lessonTitle?: string;
  valueDate?: number;
  /** Seconds since 1970. */
  startTime?: number;
  /** Seconds. */
  videoTimeLength?: number;
  liveRoomId?: number | null;
  files?: { liveRoomId: number; url?: string; path?: string }[];
  integrateRoomCheck?: number;
  isThree?: number;
  isMvpCourse?: number;
  /** The address of the online player for such a course. */
  mvpPlaybackUrl?: string;
  bizLine?: string;
  /** The address of the playlist that the client fetches. */
  url?: string;
  /** The client's records have bytes; the list of unfinished lessons has megabytes. */
  current?: number | string;
  total?: number;
  /** Megabytes. */
  VideoSize?: number | string;
  /** The size in bytes, as given by the page that requested the download. */
  fileSize?: number;
  status?: number;
  cacheStatus?: number;
  /** For example "25%". */
  progress?: string | number;
  speed?: string;
  path?: string;
  /** The lesson's files cannot be reached now, for example because their drive is not plugged in. */
  isAway?: boolean;
  /** Set in a download request: what the client stores with the lesson. */
  extInfo?: object;
  /** The watched share, 0 to 100. */
  playProgress?: number;
}

/** The second argument of `GoClassRoom`. The client needs only the first, the room's address. */
export const GO_CLASSROOM_TYPE = { commonLiving: 0, commonPlayback: 1, mvpLiving: 2, mvpPlayBack: 3 } as const;

/**
 * Tells how a lesson plays. Three independent fields decide it, and only this function reads them. Earlier clients have
 * stored them as the school sent them, which may be as text.
 */
export function playbackOf({ integrateRoomCheck, isMvpCourse, isThree }: Partial<CachedLesson>) {
  const hasOwnPlayer = Number(isMvpCourse) === 1;
  return {
    inMixedRoom: Number(integrateRoomCheck) === MIXED_ROOM,
    /** The lesson has its own online player, at `mvpPlaybackUrl`. */
    hasOwnPlayer,
    roomType: hasOwnPlayer ? GO_CLASSROOM_TYPE.mvpPlayBack : GO_CLASSROOM_TYPE.commonPlayback,
    /** The setting with the player to use without a network. One player shows course-ware and teacher separately. */
    builtInPlayer: Number(isThree) ? 'OFFLINE_VOD_URL_TSS' : 'OFFLINE_VOD_URL',
  } as const;
}

export interface CachedCourse extends CourseFields {
  lessons: CachedLesson[];
}

/** Courses by their ids. An object lists keys that are whole numbers in ascending order. */
export type Courses = Record<string, CachedCourse>;

export const courseFields = [
  'courseName',
  'courseSize',
  'mainTeacherName',
  'courseStartTime',
  'courseStopTime',
] as const satisfies (keyof CourseFields)[];

export function byCourse(lessons: readonly CachedLesson[]): Courses {
  const courses = Object.create(null) as Courses;
  for (const lesson of lessons) {
    (courses[String(lesson.courseId)] ??= { ...pick(lesson, courseFields), lessons: [] }).lessons.push(lesson);
  }
  return courses;
}

/** A lesson that is only queued is stored with 0 of 0 bytes. */
const isUnfinished = ({ current, total, status }: CachedLesson): boolean =>
  Number(current) < Number(total) || (Number(current) === 0 && Number(total) === 0 && status !== HostStatus.finished);

/** The lesson's size, as given by the page that requested it, or else as counted by the client. */
export const megabytesOf = ({ VideoSize, total, fileSize }: Partial<CachedLesson>): number =>
  Number(VideoSize) || Math.ceil((Number(total) || Number(fileSize) || 0) / 2 ** 20);

function unfinished(lesson: CachedLesson): CachedLesson {
  const [current, total] = [Number(lesson.current) || 0, Number(lesson.total) || 0];
  const share = total > 0 ? current / total : 0;
  const size = megabytesOf(lesson);
  return {
    ...lesson,
    current: (share * size).toFixed(1),
    total: size,
    VideoSize: size,
    cacheStatus: share > 0 ? CacheStatus.paused : CacheStatus.waiting,
    progress: `${total > 0 ? Math.floor((current * 100) / total) : 0}%`,
  };
}

/** The keys of `watched` are the lesson's id followed by the room's, or only the lesson's id. */
export function watchedShare(lesson: CachedLesson, watched: Record<string, unknown>): number {
  const { lessonId, liveRoomId, files, videoTimeLength } = lesson;
  const inRoom = (room: number | null | undefined): unknown => watched[`${lessonId}${room}`];
  const rooms = Array.isArray(files) ? files.filter(isRecord) : [];
  // The client may have kept only some of the lesson's rooms, usually the class itself.
  const kept = rooms.some(({ path }) => path) ? rooms.filter(({ path }) => path) : rooms;
  const found =
    rooms.length > 0 ? kept.map((file) => inRoom(file.liveRoomId)) : [watched[String(lessonId)] ?? inRoom(liveRoomId)];
  const known = found.filter(isRecord);
  const sum = (field: string): number => sumBy(known, (record) => Number(record[field]) || 0);
  // The length of a room that was never opened is unknown, but the lesson's length includes it.
  const isWhole = kept.length === rooms.length && known.length < found.length;
  const total = Math.max(sum('totalTime'), isWhole ? Number(videoTimeLength) || 0 : 0);
  return sum('totalTime') > 0 ? Math.floor((sum('played') * 100) / total) : 0;
}

function finished(lesson: CachedLesson, watched: Record<string, unknown>): CachedLesson {
  return {
    ...lesson,
    lessonId: Number(lesson.lessonId),
    ...(Number(lesson.current) === Number(lesson.total) && { cacheStatus: CacheStatus.finished }),
    // The client's record of a mixed-room lesson already has the watched share.
    ...(!playbackOf(lesson).inMixedRoom && { playProgress: watchedShare(lesson, watched) }),
  };
}

export function split(courses: Courses, pending: readonly CachedLesson[], watched: Record<string, unknown>) {
  const known = Object.values(courses).flatMap(({ lessons }) => [...lessons].reverse());
  const unknown = pending.filter(({ id }) => !known.some((lesson) => lesson.id === id));
  const unEndFiles = uniqBy([...known.filter(isUnfinished), ...unknown], 'id').map(unfinished);

  const groups = Object.entries(courses).map(([id, course]) => {
    const lessons = course.lessons.filter((one) => !isUnfinished(one)).map((one) => finished(one, watched));
    return [id, { ...course, lessons: lessons.sort((a, b) => a.lessonId! - b.lessonId!) }] as const;
  });
  const endedFiles: Courses = Object.fromEntries(groups.filter(([, { lessons }]) => lessons.length > 0));
  return { unEndFiles, endedFiles };
}

/** What a page knows of a lesson when it asks for its download. */
export interface RequestedLesson extends Partial<CachedLesson> {
  lessonVideo?: string;
  lessonName?: string;
  expireTime?: number;
  videoExpireFlag?: unknown;
}

export const pendingItem = (lesson: RequestedLesson & { id: string }) => ({
  url: lesson.lessonVideo,
  title: lesson.lessonName,
  valueDate: lesson.expireTime,
  cacheStatus: CacheStatus.waiting,
  current: 0,
  total: 0,
  progress: 0,
  expireFlag: lesson.videoExpireFlag,
  path: '',
  ...lesson,
});
