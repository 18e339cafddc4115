import type { CachedLesson, RequestedLesson } from '../../playback/lessons';
import { type LessonVideo, megabytes, NEVER, roomFile } from '../../playback/task';

/** Returns the fields of a download request. The file manager keeps them with the lesson. `videos` is never empty. */
export function downloadTask(
  lesson: RequestedLesson & { id: string },
  { isMvpCourse }: Pick<CachedLesson, 'isMvpCourse'>,
  videos: LessonVideo[],
  uid: unknown,
) {
  const { id, courseId, lessonId, courseSize, courseName, isThree } = lesson;
  const only = videos.length === 1 ? videos[0] : undefined;
  const bytes = videos.reduce((sum, { m3u8Byte }) => sum + (Number(m3u8Byte) || 0), 0);
  return {
    type: only ? 1 : 2,
    id,
    url: only?.lessonVideo ?? '',
    uid,
    courseId,
    lessonID: lessonId,
    lessonId,
    courseSize,
    courseName,
    valueDate: lesson.expireTime || lesson.valueDate || NEVER,
    title: lesson.lessonName || lesson.title,
    isThree,
    isMvpCourse,
    VideoSize: megabytes(bytes),
    fileSize: only?.m3u8Byte ?? 0,
    liveRoomId: only?.liveRoomId,
    files: only ? [] : videos.map((video) => roomFile(lessonId, video)),
    channel: 1,
    onFinishedCallback: 'downloadFinish',
    onProgressCallback: 'downloadProgress',
  };
}
