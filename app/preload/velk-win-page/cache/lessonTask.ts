// What the client needs to load a lesson.
import { omit } from 'lodash-es';
import { listOf } from '@/enum/answers';
import { type CachedLesson, CacheStatus, type RequestedLesson } from '@kit/playback/lessons';
import { playerFields } from '@kit/playback/pending';
import { lectureDownloadTask, type LessonVideo } from '@kit/playback/task';
import { $api } from '../shell/api';
import { LOGIN_EXPIRED } from '../shell/api/services';
import { uid } from './CacheLists';

/** Whether the school is out of reach, or has not even looked at the request because the login has expired. */
function isNoAnswer(answer: unknown): boolean {
  const { status = 0, errNo = 0 } = (answer ?? { status: 503 }) as { status?: number; errNo?: number };
  return status >= 500 || LOGIN_EXPIRED.includes(errNo);
}

/** Asks the school for the lesson's videos. A refusal concerns only this lesson, a silence concerns all. */
export const videosOf = ({ courseId, lessonId }: RequestedLesson): Promise<LessonVideo[] | 'refused' | 'silent'> =>
  $api
    .lessonVideoUrl<LessonVideo[]>({ courseId, lessonId })
    .then(listOf<LessonVideo>, (answer: unknown) => (isNoAnswer(answer) ? 'silent' : 'refused'));

/** Adds what the client needs to load the lesson. If the school names no videos, nothing is added. */
export function withTask(lesson: CachedLesson & RequestedLesson, videos: LessonVideo[]): CachedLesson {
  if (videos.length === 0) return { ...lesson, cacheStatus: CacheStatus.waiting };
  const { extInfo, url, ...task } = lectureDownloadTask(lesson, videos, uid());
  const address = url || lesson.url || '';
  const all = { ...lesson, ...extInfo, ...task, extInfo, url: address, cacheStatus: CacheStatus.waiting };
  // The client stores everything that it gets. These large fields are in `extInfo` already.
  return omit(all, ...playerFields);
}
