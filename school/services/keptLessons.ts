// What a client needs to download recorded lessons: their list, their videos, and the settings of their rooms.
import { sumBy } from 'lodash-es';
import type { Answer, SchoolRequest } from '../answers';
import { segmentsOf, videos } from '../media/videos';
import { mixedRoom, type Recording, recordingOf, scissorInfo, streamUrl, videoEntry } from '../recordings';
import { sidePackages } from '../recordedRoom';
import { type Course, courseById, DAY, type Lesson, lessonById, lessonsOf, now, termOf } from '../world';
import { forPupil, given, refused } from './envelope';
import { formFields } from './form';
import type { Route } from './route';

/** What can be downloaded of a lesson: the whole room, or only its videos. */
const Kind = { nothing: 0, mixedRoom: 1, videos: 2 };

const KEPT_FOR = 30 * DAY;
const validUntil = (course: Course): number => termOf(course).stop + KEPT_FOR;
const isExpired = (course: Course): boolean => validUntil(course) < now();

const kindOf = ({ integrateRoomCheck }: Recording): number => (integrateRoomCheck ? Kind.mixedRoom : Kind.videos);

/** The list also shows a size for lessons whose recording has expired or cannot be downloaded. */
const anyVideo = {
  seconds: videos.review.seconds,
  bytes: sumBy(segmentsOf('review'), ({ content }) => content.length),
};

function row({ id, name, course, start }: Lesson): object {
  const recording = recordingOf(id);
  const rooms = recording?.rooms ?? [];
  return {
    lessonInfo: {
      ...{ lessonId: id, lessonName: name, lessonTitle: name, startTime: start },
      mainTeacherName: course.teacher.name,
      isRhLesson: recording ? kindOf(recording) : isExpired(course) ? Kind.mixedRoom : Kind.nothing,
    },
    videoInfo: {
      downloadVideoByte: sumBy(rooms.map(videoEntry), 'm3u8Byte') || anyVideo.bytes,
      videoTimeLength: sumBy(rooms, ({ video }) => videos[video].seconds) || anyVideo.seconds,
      videoExpire: validUntil(course),
    },
    screenConfig: { screenSwitch: recording?.isThree ?? 0 },
  };
}

function videoList(request: SchoolRequest): Answer {
  const course = courseById(formFields(request).courseId);
  if (!course) return refused('没有这门课');
  const lessons = lessonsOf(course).filter(({ state, room }) => state === 'over' && room !== 'ai');
  return given({ lessonVideoList: lessons.map(row) });
}

const ofRecording = (fields: (request: SchoolRequest) => Record<string, string>, answer: (one: Recording) => object) =>
  forPupil((request) => {
    const recording = recordingOf(fields(request).lessonId);
    return recording ? given(answer(recording)) : refused('这节课没有回放');
  });

const queryOf = ({ query }: SchoolRequest): Record<string, string> => query;

const enter = ({ integrateRoomCheck }: Recording) => ({
  initroom: integrateRoomCheck
    ? { streamConf: { appId: mixedRoom.appId }, studentTplConf: mixedRoom.courseware }
    : { streamConf: {} },
});

function pre({ integrateRoomCheck, rooms: [{ liveRoomId, video }] }: Recording) {
  const roomInfo = { liveRoomId };
  if (!integrateRoomCheck) return { init: { roomInfo, switchConfig: [] }, preloading: {} };
  return {
    init: { roomInfo, switchConfig: [{ name: 'bizLine', configVal: mixedRoom.bizLine }] },
    preloading: {
      mixRoomVideoInfo: { transparentJson: scissorInfo, videoAddress: streamUrl(video) },
      courseWare: [{ liveRoomIdList: [liveRoomId], sourceList: Object.values(sidePackages) }],
    },
  };
}

/** Some pages send the fields in a form, and some in the address. */
const fieldsOf = (request: SchoolRequest): Record<string, string> => ({ ...request.query, ...formFields(request) });

const coursesAmong = (ids = ''): Course[] =>
  ids
    .split(',')
    .map(courseById)
    .filter((course) => course !== undefined);

function expiry(request: SchoolRequest): Answer {
  const known = coursesAmong(fieldsOf(request).courseIds);
  return given({ list: known.map((course) => ({ courseId: course.id, expireFlag: Number(isExpired(course)) })) });
}

const courseNames = (request: SchoolRequest): Answer =>
  given(coursesAmong(fieldsOf(request).courseId).map(({ id, name }) => ({ courseId: id, courseName: name })));

const done = (request: SchoolRequest): Answer =>
  lessonById(fieldsOf(request).lessonId) ? given({}) : refused('没有这节课');

const videoAddresses = ofRecording(queryOf, ({ rooms }) => rooms.map(videoEntry));

export const keptLessons: readonly Route[] = [
  { method: 'POST', path: '/frontcourse/pc/course/videolist', answer: forPupil(videoList) },
  { method: 'GET', path: '/frontcourse/pc/lesson/videoaddr', answer: videoAddresses },
  { method: 'GET', path: '/elearning/lesson/videoaddr', answer: videoAddresses },
  {
    method: 'POST',
    path: '/frontcourse/pc/lesson/playbackinfo',
    answer: ofRecording(formFields, () => ({ playbackInfo: { isMvpCourse: 0 } })),
  },
  { method: 'GET', path: '/liveme/student/classroom/enter', answer: ofRecording(queryOf, enter) },
  { method: 'POST', path: '/liveme/student/classroom/pre', answer: ofRecording(formFields, pre) },
  { method: 'POST', path: '/frontcourse/pc/course/videoexpireinfo', answer: forPupil(expiry) },
  { method: 'POST', path: '/elearning/student/videoexpireinfo', answer: forPupil(expiry) },
  { method: 'POST', path: '/elearning/course/coursenamelist', answer: forPupil(courseNames) },
  { method: 'POST', path: '/course/student/donedownload', answer: forPupil(done) },
];
