// All pages enter live classes and play-backs through this file.
import { isEmpty } from 'lodash-es';
import type { Courses } from '@kit/playback/lessons';
import { isSchoolAddress } from '@kit/school';
import { conf } from './conf';
import { eventBus } from './eventBus';
import { $vd } from './monitoring/tracking';
import { homeAppStore } from './store';
import { appendQuery } from './utils';
import { $toast } from './widgets/toast';

export interface ClassEntry {
  /** 0 or absent means a live class, anything else a play-back. */
  type?: number;
  /** Only the integrated classroom can be entered. */
  isIntegrateRoom?: boolean | number;
  roomUrl?: string;
  courseId?: string | number;
  lessonId?: string | number;
}

let endedFiles: Courses = {};

/** Returns the lessons on disk. Once there are any, the list is kept and not requested again. */
export async function loadEndedFiles(): Promise<Courses> {
  if (isEmpty(endedFiles)) {
    endedFiles = await new Promise((done) => eventBus.$emit('getCacheList', (files) => done(files.endedFiles ?? {})));
  }
  return endedFiles;
}

/** Returns the parameter that makes the room play the downloaded video instead of the stream. */
async function localVideo({ courseId = '', lessonId }: ClassEntry): Promise<Record<string, string>> {
  // Ids from a route are strings, and ids from a service are numbers.
  const lessonIn = (courses: Courses) =>
    courses[courseId]?.lessons.find((one) => String(one.lessonId) === String(lessonId));
  const lesson = lessonIn(await loadEndedFiles());
  // The lesson may have been deleted since, or its drive may be disconnected.
  const present = lessonIn(homeAppStore.getters.cacheList);
  return lesson?.path && present && !present.isAway ? { lessonVideo: lesson.path } : {};
}

async function enter(roomUrl: string, entry: ClassEntry): Promise<void> {
  const { type, courseId, lessonId } = entry;
  // A room may use the whole page API, but its address can come from a framed page.
  if (!isSchoolAddress(roomUrl)) throw new Error('not an address of the school');
  eventBus.$emit('showLivingLoading', true);
  if (!type) eventBus.$emit('enterLiveClass');
  const isKnown = !type || Boolean(courseId && lessonId);
  const extra = type && isKnown ? await localVideo(entry) : {};
  $vd.track('GUG_013', { lesson_Id: lessonId, stu_uid: homeAppStore.getters.uid, ttime: Date.now() });
  if (isKnown) conf.KCefClient.invokeMethod('GetCourseInfo', JSON.stringify({ courseId, lessonId }));
  conf.KCefClient.invokeMethod('GoClassRoom', JSON.stringify({ enter: appendQuery(roomUrl, extra) }));
}

/** Enters the class. If that fails, a toast tells the pupil. */
export function enterClassroom(entry: ClassEntry): void {
  if (!entry.roomUrl) return void $toast({ msg: '获取链接失败，刷新试一下吧～' });
  if (!entry.isIntegrateRoom) return void $toast({ msg: '不支持此类直播间，请联系辅导老师吧～' });
  enter(entry.roomUrl, entry).catch((error: unknown) => {
    console.warn('enterClassroom', error);
    eventBus.$emit('showLivingLoading', false);
    $toast({ msg: entry.type ? '回放获取链接失败，刷新试一下吧～' : '直播间获取链接失败，刷新试一下吧～' });
  });
}
