// The demo class: its pages, the service through which pupils enter, and a teacher for each pupil of a live lesson.
import type { Answer, SchoolRequest } from '../answers';
import type { LiveService } from '../live';
import { hosts } from '../names';
import type { Entry } from '../pages/class/wire';
import { application } from '../services/application';
import { formParts } from '../services/form';
import { pupilOf } from '../services/passport';
import type { Route } from '../services/route';
import { lessonById, pupilWith } from '../world';
import { CLASS_PAGES, coursewareOf } from './courseware';
import { groups, script } from './lesson';
import { Teacher } from './Teacher';

/** The id of pupils who are not signed in. They may enter, too. */
const GUEST = 1;

/** The first bytes of a JPEG file. */
const JPEG = 'ffd8ff';

const refusal = (errMsg: string): Answer => ({ body: { errNo: 1, errMsg } });

export function demoClass(live: LiveService): Route[] {
  const teachers = new Map<number, Teacher>();
  // Clients remember which signals of a room they know, so each lesson needs a new room.
  let lastRoom = Date.now();

  /** Returns the room of the pupil's lesson. A lesson that is over is replaced by a new one. */
  function liveRoomFor(uid: number, pace: number): number {
    let teacher = teachers.get(uid);
    if (!teacher || teacher.isDone) {
      teacher = new Teacher(live.room(++lastRoom), pace);
      teachers.set(uid, teacher);
      void teacher.teach();
    }
    return teacher.room.id;
  }

  async function enter(request: SchoolRequest): Promise<Answer> {
    const lesson = lessonById(request.query.lessonId);
    if (!lesson?.room || lesson.room === 'video') return refusal('没有这节课。');
    const { id: lessonId, room: kind, course } = lesson;
    const uid = pupilOf(request) || GUEST;
    const pace = Math.max(1, Number(request.query.pace) || 1);
    const liveRoomId = kind === 'live' ? liveRoomFor(uid, pace) : lessonId;
    const data: Entry = {
      title: `${course.name} · ${lesson.name}`,
      ...{ kind, teacher: course.teacher.name, uid, courseId: course.id, lessonId, liveRoomId, pace },
      pupil: pupilWith(uid)?.nickname ?? '同学',
      groupId: groups[0].groupId,
      lengthMs: script.at(-1)!.data.at,
      lcsConfig: [live.room(liveRoomId).config(uid)],
      courseware: await coursewareOf(kind),
      serverTime: Date.now(),
    };
    // The answer contains the connection's token, which must not be stored in the browser's cache.
    return { headers: { 'cache-control': 'no-store' }, body: { errNo: 0, data } };
  }

  function answer(request: SchoolRequest): Answer {
    const teacher = teachers.get(pupilOf(request) || GUEST);
    teacher?.hearAnswer();
    return teacher ? { body: { errNo: 0 } } : refusal('还没有上课。');
  }

  const host = hosts.course;
  const photos = new Map<number, Buffer>();

  /** Keeps each pupil's latest photo, which nobody else can see. */
  function takePhoto(request: SchoolRequest): Answer {
    const uid = pupilOf(request) || GUEST;
    const photo = formParts(request).find(({ filename }) => filename)?.content;
    if (photo?.toString('hex', 0, 3) !== JPEG) return refusal('这不是一张照片。');
    photos.set(uid, photo);
    return { body: { errNo: 0, data: { pid: `photo${uid}.jpg`, url: `https://${host}/api/class/photo` } } };
  }

  function showPhoto(request: SchoolRequest): Answer {
    const body = photos.get(pupilOf(request) || GUEST);
    return body ? { body, headers: { 'content-type': 'image/jpeg', 'cache-control': 'no-store' } } : { status: 404 };
  }

  return [
    { host, method: 'GET', path: '/api/class/enter', answer: enter },
    { host, method: 'POST', path: '/api/class/answer', answer },
    { host, method: 'POST', path: '/api/class/photo', answer: takePhoto },
    { host, method: 'GET', path: '/api/class/photo', answer: showPhoto },
    ...application({ folder: CLASS_PAGES, host, base: '/classroom/class/', pages: { '': 'index.html' } }),
    ...application({ folder: CLASS_PAGES, host, base: '/classroom/mix-room-live/', pages: { room: 'room.html' } }),
  ];
}
