// One course with its lessons, and the actions of each lesson. The page shows exactly what this answer contains.
import { groupBy } from 'lodash-es';
import type { Answer, SchoolRequest } from '../answers';
import {
  type Course,
  courseById,
  courses,
  type Lesson,
  lessonsOf,
  roomAddress,
  subjects,
  type Teacher,
  termOf,
} from '../world';
import { articleAddress } from './articles';
import { mediaAddress, outlineAddress, reportAddress } from './coursePages';
import { forPupil, given, refused } from './envelope';
import { picture, portraitOf } from './pictures';
import type { Route } from './route';
import { written } from './study';

const [LOCKED, STRONG, WEAK, FINISHED] = [1, 2, 3, 4];
const [COMMON, GOTO_ROOM] = [0, 1];
const [BUTTON, ANIMATION] = [1, 3];

const button = (text: string, status: number, leads: object) => ({ text, status, showType: BUTTON, ...leads });

function roomButton(lesson: Lesson): object {
  const url = roomAddress(lesson);
  if (lesson.state === 'live') return button('进入教室', STRONG, { url, showType: ANIMATION });
  if (lesson.state === 'coming') return button('未开始', LOCKED, { toast: '还没到上课时间哦～' });
  if (!url) return button('已结束', LOCKED, { toast: '这节课还没有回放哦～' });
  return button(lesson.room === 'ai' ? '去学习' : '看回放', STRONG, { url });
}

function roomAction(lesson: Lesson): object {
  const [start, stop] = [lesson.start, lesson.stop].map((time) => written(time, 'HH:mm'));
  return {
    ...{ type: GOTO_ROOM, isMinor: 0, icon: picture('actions', 'room') },
    title: lesson.room === 'ai' ? 'AI 互动课' : '直播课',
    subTitle: `${written(lesson.start, 'M月D日')} ${start}-${stop}`,
    lmTimeList: [
      { desc: `${start} 上课`, current: lesson.state === 'live' },
      { desc: `${stop} 下课`, current: false },
    ],
    lmPlaybackList:
      lesson.room === 'recorded' || lesson.room === 'video' ? [{ title: '完整回放', url: roomAddress(lesson) }] : [],
    lmBtn: roomButton(lesson),
  };
}

function guideAction({ id }: Lesson): object {
  const query = new URLSearchParams({
    videoUrl: mediaAddress('guide.mp4'),
    lmStatloginfo: JSON.stringify({ nodeName: 'GUIDE_VIDEO', lesson_Id: id }),
  });
  return {
    ...{ type: COMMON, isMinor: 0, icon: picture('actions', 'guide') },
    ...{ title: '课前导学', subTitle: '看一段小视频，带着问题来上课' },
    lmBtn: button('去观看', WEAK, { url: `/course-detail/daoxue-video?${query}` }),
  };
}

const deviceAction = (isChecked: boolean): object => ({
  ...{ type: COMMON, isMinor: 0, icon: picture('actions', 'device') },
  ...{ title: '设备检测', subTitle: '上课前，先听听声音、看看画面' },
  lmBtn: button(isChecked ? '再检测一次' : '去检测', isChecked ? FINISHED : WEAK, { url: '/course-detail/device' }),
});

const reportAction = (lesson: Lesson): object => ({
  ...{ type: COMMON, isMinor: 0, icon: picture('actions', 'report') },
  ...{ title: '课堂报告', subTitle: '看看这节课的表现' },
  lmBtn:
    lesson.state === 'over'
      ? button('去查看', WEAK, { url: reportAddress(lesson) })
      : button('未生成', LOCKED, { toast: '下课后就能看到报告啦～' }),
});

const minorAction = (title: string, url: string) => ({
  ...{ type: COMMON, isMinor: 1, title },
  lmBtn: button(title, WEAK, { url }),
});

function cardOf(lesson: Lesson, isDeviceChecked: boolean, current?: Lesson): object {
  const { id, course, index, name, start, state } = lesson;
  return {
    lessonId: id,
    title: name,
    subTitle: `第${index}讲 ${written(start, 'M月D日 HH:mm')}`,
    label: state === 'over' ? '已上完' : '未开始',
    isExpand: id === current?.id,
    lmLogInfo: { nodeName: 'LESSON_CARD', lesson_Id: id },
    lmExpandList: [
      ...(course === courses.fractions ? [guideAction(lesson)] : []),
      roomAction(lesson),
      ...(state === 'over' ? [] : [deviceAction(isDeviceChecked)]),
      reportAction(lesson),
      minorAction('问问辅导老师', '/course-detail/add-wx'),
      minorAction('上课遇到问题', articleAddress('help')),
    ],
  };
}

const person = (teacher: Teacher) => ({ name: teacher.name, avatar: portraitOf(teacher) });

const headerAction = (text: string, icon: Parameters<typeof picture<'actions'>>[1], url: string, inMore = false) => ({
  ...{ text, url, inMore, show: true },
  icon: picture('actions', icon),
  lmLogInfo: { nodeName: 'COURSE_ACTION', action: icon },
});

function previewOf(course: Course, isDeviceChecked: boolean): object {
  const lessons = lessonsOf(course);
  const current = lessons.find(({ state }) => state !== 'over') ?? lessons.at(-1);
  const { start, stop } = termOf(course);
  const formatTime = `${written(start, 'M月D日')}-${written(stop, 'M月D日')} · 共 ${lessons.length} 讲`;
  const units = groupBy(lessons, ({ index }) => Math.ceil(index / 3));
  return {
    lmCourseInfo: { courseName: course.name, formatTime, startTime: start, stopTime: stop },
    lmFuncBtnInfo: [
      headerAction('课程大纲', 'outline', outlineAddress(course)),
      headerAction('课程资料', 'materials', `/course-detail/course-materials?subjectId=${subjects[course.subject]}`),
      headerAction('下载课程', 'downloads', '/course-detail/download-course'),
      headerAction('添加老师', 'tutor', '/course-detail/add-wx'),
      headerAction('关注公众号', 'account', '/course-detail/add-gongzh', true),
    ],
    lmCustomerServiceInfo: headerAction('客服', 'service', articleAddress('help')),
    lmSectionList: Object.entries(units).map(([index, ofUnit]) => ({
      index: Number(index),
      nodeText: `第 ${index} 单元`,
      lmCardList: ofUnit.map((lesson) => cardOf(lesson, isDeviceChecked, current)),
    })),
    lmTeacherInfo: {
      ...{ teacherTitle: '主讲老师', lmTeacherList: [person(course.teacher)] },
      ...{ assistantTitle: '辅导老师', lmAssistantList: [person(course.tutor)] },
    },
    lmWxInfo: { ...person(course.tutor), wxNumber: `korvani${course.tutor.id}`, qrcode: mediaAddress('tutorCode.svg') },
    lmOfficialAccountInfo: {
      ...{ name: '柯瓦尼网校', wxNumber: 'korvani', avatar: picture('covers', 'garden') },
      qrcode: mediaAddress('accountCode.svg'),
    },
  };
}

function preview({ query }: SchoolRequest): Answer {
  const course = courseById(query.courseId);
  return course ? given(previewOf(course, query.deviceChecked === '1')) : refused('没有这门课');
}

export const coursePreview: readonly Route[] = [
  { method: 'GET', path: '/study/course/preview', answer: forPupil(preview) },
];
