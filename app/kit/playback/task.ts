// The request to download a lesson. The client stores it, and the offline players know nothing else of the lesson.
import { pick, sumBy } from 'lodash-es';
import { type CachedLesson, MIXED_ROOM, type RequestedLesson } from './lessons';

/** One recorded room of a lesson, as the school lists it. */
export interface LessonVideo {
  /** The address of its playlist. */
  lessonVideo: string;
  m3u8Byte: number;
  liveRoomId: number;
  /** 1 is the class itself. */
  liveStage?: number;
}

const IN_CLASS = 1;
/** 30 December 2050 in China, for a lesson that does not expire. */
export const NEVER = 2_555_942_400_000;

/** The fields that are copied from the lesson unchanged. */
const copied = [
  ...['courseId', 'courseSize', 'courseName', 'courseStartTime', 'courseStopTime', 'mainTeacherName'],
  ...['lessonId', 'lessonName', 'lessonTitle', 'isThree', 'isMvpCourse', 'mvpPlaybackUrl', 'startTime'],
  ...['videoTimeLength', 'mixRoomPlayBackData', 'integrateRoomCheck', 'bizLine', 'uiConfigData', 'themeConfigData'],
];

export const megabytes = (bytes: number): number => Math.ceil((bytes || 0) / 2 ** 20);

export const roomFile = (lessonId: unknown, video: LessonVideo) => ({
  id: typeof lessonId === 'number' ? lessonId + video.liveRoomId : `${String(lessonId)}${video.liveRoomId}`,
  type: 1,
  url: video.lessonVideo,
  fileSize: video.m3u8Byte,
  ...video,
});

export type LectureDownloadTask = ReturnType<typeof lectureDownloadTask>;

/**
 * If the lesson has several rooms, the client downloads only the class itself, or if none is that, all of them.
 * `videos` must not be empty.
 */
export function lectureDownloadTask(
  lesson: RequestedLesson & { id: string },
  videos: LessonVideo[],
  uid: number | string,
) {
  const integrated = Number(lesson.integrateRoomCheck) || 0;
  const listsRooms = videos.length > 1 || integrated === MIXED_ROOM;
  const files = listsRooms ? videos.map((video) => roomFile(lesson.lessonId, video)) : [];
  const inClass = listsRooms ? files.findLast(({ liveStage }) => Number(liveStage) === IN_CLASS) : undefined;
  const fetched = listsRooms ? inClass : videos[0];
  return {
    type: videos.length > 1 || integrated > 1 ? 2 : 1,
    id: lesson.id,
    url: fetched?.lessonVideo ?? '',
    extInfo: {
      ...(pick(lesson, copied) as Partial<CachedLesson>),
      uid,
      fileSize: fetched?.m3u8Byte ?? 0,
      files,
      channel: 1,
      lessonID: lesson.lessonId,
      valueDate: lesson.expireTime || lesson.valueDate || NEVER,
      title: lesson.lessonName || lesson.title,
      VideoSize: megabytes(sumBy(videos, ({ m3u8Byte }) => Number(m3u8Byte) || 0)),
      liveRoomId: listsRooms ? null : videos[0].liveRoomId,
      currentDownloadFile: inClass ?? {},
    },
  };
}
