// The one way from a page into a live class or a play-back.
import { isEmpty } from 'lodash-es';
import type { Courses } from '@kit/playback/lessons';
import { conf } from './conf';
import { eventBus } from './eventBus';
import { $vd } from './monitoring/tracking';
import { homeAppStore } from './store';
import { appendQuery, isSchoolAddress } from './utils';
import { $toast } from './widgets/toast';

export interface ClassEntry {
  /** 0 or absent is a live class, anything else a play-back. */
  type?: number;
  /** Only the integrated classroom can be entered. */
  isIntegrateRoom?: boolean | number;
  roomUrl?: string;
  courseId?: string | number;
  lessonId?: string | number;
}

let endedFiles: Courses = {};

/** The lessons on disk. Asked for until there are any, and kept from then on. */
export async function loadEndedFiles(): Promise<Courses> {
  if (isEmpty(endedFiles)) {
    endedFiles = await new Promise((done) => eventBus.$emit('getCacheList', (files) => done(files.endedFiles ?? {})));
  }
  return endedFiles;
}

/** With it the room plays the downloaded video in place of the stream. */
async function localVideo({ courseId = '', lessonId }: ClassEntry): Promise<Record<string, string>> {
  // Ids are texts where they come from a route, and numbers where they come from a service.
  const lessonIn = (courses: Courses) =>
    courses[courseId]?.lessons.find((one) => String(one.lessonId) === String(lessonId));
  const lesson = lessonIn(await loadEndedFiles());
  // It may have been deleted since, or its drive may be away.
  const present = lessonIn(homeAppStore.getters.cacheList);
  return lesson?.path && present && !present.isAway ? { lessonVideo: lesson.path } : {};
}

async function enter(roomUrl: string, entry: ClassEntry): Promise<void> {
  const { type, courseId, lessonId } = entry;
  // A room has the whole page API, and its address can come from any framed page.
  if (!isSchoolAddress(roomUrl)) throw new Error('not an address of the school');
  eventBus.$emit('showLivingLoading', true);
  const isKnown = !type || Boolean(courseId && lessonId);
  const extra = type && isKnown ? await localVideo(entry) : {};
  $vd.track('GUG_013', { lesson_Id: lessonId, stu_uid: homeAppStore.getters.uid, ttime: Date.now() });
  if (isKnown) conf.KCefClient.invokeMethod('GetCourseInfo', JSON.stringify({ courseId, lessonId }));
  conf.KCefClient.invokeMethod('GoClassRoom', JSON.stringify({ enter: appendQuery(roomUrl, extra) }));
}

/** Whatever goes wrong, the pupil is told by a toast. */
export function enterClassroom(entry: ClassEntry): void {
  if (!entry.roomUrl) return void $toast({ msg: '获取链接失败，刷新试一下吧～' });
  if (!entry.isIntegrateRoom) return void $toast({ msg: '不支持此类直播间，请联系辅导老师吧～' });
  enter(entry.roomUrl, entry).catch((error: unknown) => {
    console.warn('enterClassroom', error);
    eventBus.$emit('showLivingLoading', false);
    $toast({ msg: entry.type ? '回放获取链接失败，刷新试一下吧～' : '直播间获取链接失败，刷新试一下吧～' });
  });
}
