// The study centre: the timetable, the available filters, and the pupil's courses page by page.
import { groupBy, sortBy, uniq } from 'lodash-es';
import type { Answer, SchoolRequest } from '../answers';
import {
  atSchool,
  type Course,
  courses,
  DAY,
  type Lesson,
  lessonsOf,
  now,
  roomAddress,
  secondsOf,
  subjects,
  termOf,
} from '../world';
import { forPupil, given, refused } from './envelope';
import { portraitOf, subjectTag } from './pictures';
import type { Route } from './route';

/**
 * Texts and day limits here all go through `atSchool`, so that filters, groups and labels agree on
 * where a day begins.
 */
export const written = (seconds: number, form: string): string => atSchool(seconds).format(form);
/**
 * Year first and padded with zeros, so comparing two days as strings also compares them in time.
 * The timetable's filter needs this, and the calendar needs the month as a prefix.
 */
const dayOf = ({ start }: Lesson): string => written(start, 'YYYY-MM-DD');

/**
 * The order of the checks matters. State comes before room, so a coming lesson that has a room is
 * still "not started". The "ai" room comes before the check for any room, which would otherwise
 * give it status 4 instead of 6.
 */
function buttonOf({ state, room }: Lesson): object {
  if (state === 'live') return { lessonStatus: 2, buttonTitle: '去上课' };
  if (state === 'coming') return { lessonStatus: 1, buttonTitle: '未开始', btnToast: '还没到上课时间哦～' };
  if (room === 'ai') return { lessonStatus: 6, buttonTitle: '去学习' };
  if (room) return { lessonStatus: 4, buttonTitle: '看回放' };
  return { lessonStatus: 3, buttonTitle: '已结束', btnToast: '这节课还没有回放哦～' };
}

function lessonItem(lesson: Lesson): object {
  const { course } = lesson;
  // Inks and names are paired by position, so both lists must keep the same order.
  const [orangeUrl, greyUrl, purpleUrl] = (['orange', 'grey', 'purple'] as const).map((ink) => subjectTag(course, ink));
  return {
    lmCourseInfo: { courseId: course.id },
    lmCardInfo: {
      title: course.name,
      subTitle: lesson.name,
      timeTitle: `${written(lesson.start, 'HH:mm')}-${written(lesson.stop, 'HH:mm')}`,
      lmLabelList: [{ iconUrl: { orangeUrl, greyUrl, purpleUrl } }],
      lmTeacherInfo: { lmMainTeacherList: [{ teacherName: course.teacher.name }] },
    },
    lmLessonInfo: { lessonId: lesson.id, jumpUrl: roomAddress(lesson) ?? '', isMixRoom: true, ...buttonOf(lesson) },
  };
}

/** Answers with the requested period, or else with the week before and the week after today. */
function timetable({ query }: SchoolRequest): Answer {
  // Joined by a comma, the default has the form of a client's own period, and one pattern reads
  // both. On the 10th of a month it runs from the 3rd to the 17th.
  const around = [-7, 7].map((days) => written(now() + days * DAY, 'YYYY-MM-DD')).join();
  // If the pattern does not match, the empty array leaves `first` undefined, and the request is
  // refused below. Only the form is checked.
  const [, first, last] = /^(\d{4}-\d\d-\d\d),(\d{4}-\d\d-\d\d)$/.exec(query.timePeriod ?? around) ?? [];
  if (!first) return refused('timePeriod 格式错误');
  // Both ends are included. A period whose end lies before its start gives an empty list, not an
  // error.
  const lessons = lessonsOf().filter((lesson) => dayOf(lesson) >= first && dayOf(lesson) <= last);
  // Days without lessons are left out. Any lesson of a group yields the same start of day, so the
  // first one serves.
  return given({
    todayDate: now(),
    lmDateLessonList: Object.values(groupBy(lessons, dayOf)).map((ofDay) => ({
      exactDate: secondsOf(atSchool(ofDay[0].start).startOf('day')),
      lmLessonList: ofDay.map(lessonItem),
    })),
  });
}

/** The days of a month on which there are lessons. */
function calendar({ query: { monthTime = '' } }: SchoolRequest): Answer {
  // The strict form matters because the month is used as a prefix: a shorter text such as "2"
  // would match days of many months.
  if (!/^\d{4}-\d\d$/.test(monthTime)) return refused('monthTime 格式错误');
  return given({ classDateList: uniq(lessonsOf().map(dayOf)).filter((day) => day.startsWith(monthTime)) });
}

/**
 * Means "no filter". The outline offers it as a choice, and `courseList` also assumes it for a
 * filter that is missing.
 */
const ALL = -1;
const option = (values: number, showName: string) => ({ values, showName });
/**
 * `uniq` compares by identity, so a teacher of several courses is listed once as long as those
 * courses share one object.
 */
const teachers = uniq(Object.values(courses).map(({ teacher }) => teacher));

/**
 * `selectName` and `tabType` are the names of the query fields that `courseList` reads, and the
 * option values are what it compares. Change them together.
 */
const outline = {
  lmJumpInfo: { lmTimetable: { isHide: 0 }, lmLocalVideo: { isHide: 0 } },
  lmSelectList: [
    {
      selectName: 'progress',
      showName: '状态',
      optionList: [option(ALL, '全部'), option(1, '学习中'), option(2, '已完结')],
    },
    {
      selectName: 'teacherId',
      showName: '老师',
      optionList: [option(ALL, '全部'), ...teachers.map(({ id, name }) => option(id, name))],
    },
  ],
  lmTabInfo: {
    tabType: 'subjectId',
    tabList: [
      { ...option(ALL, '全部'), isDefault: 1 },
      ...Object.entries(subjects).map(([name, id]) => ({ ...option(id, name), isDefault: 0 })),
    ],
  },
};

/**
 * The status doubles as the sort key of the course list: 0 live, 1 still to come, 2 finished. The
 * first lesson that is not over decides it, so the order of `lessonsOf` counts. A course without
 * lessons counts as finished.
 */
function standingOf(course: Course): { courseStatus: number; line: { type: 0 | 1; text: string } } {
  const lessons = lessonsOf(course);
  const next = lessons.find(({ state }) => state !== 'over');
  if (!next) return { courseStatus: 2, line: { type: 0, text: `${lessons.length} 节课都上完啦` } };
  if (next.state === 'live') return { courseStatus: 0, line: { type: 1, text: `正在直播：${next.name}` } };
  return { courseStatus: 1, line: { type: 0, text: `下节课 ${written(next.start, 'M月D日 HH:mm')} ${next.name}` } };
}

function courseEntry(course: Course): object {
  const { courseStatus, line } = standingOf(course);
  const { start, stop } = termOf(course);
  return {
    lmclCourseInfo: { courseId: course.id, courseStatus },
    lmclCardInfo: {
      title: course.name,
      subTitle: `${written(start, 'M月D日')}-${written(stop, 'M月D日')}`,
      lmclStatusList: [line],
      lmclTeacherInfo: {
        lmclMainTeacherList: [{ teacherName: course.teacher.name, teacherAvatar: portraitOf(course.teacher) }],
      },
      lmclLabelList: [{ iconImg: subjectTag(course, 'green') }],
    },
  };
}

/** `lastOffsetFlag` is the number of courses that have already been sent. */
function courseList({ query }: SchoolRequest): Answer {
  const [from, limit] = [Number(query.lastOffsetFlag), Number(query.limit)];
  // Written as a negated condition because a missing number is NaN, for which every comparison is
  // false. Testing `from < 0 || limit <= 0` would let it through.
  if (!(from >= 0 && limit > 0)) return refused('分页参数错误');
  // A value that is not a number equals neither candidate, so it fits no course.
  const fits = (field: string, value: number) => [ALL, value].includes(Number(query[field] ?? ALL));
  // Live courses come first, then coming ones, then finished ones; the sort is stable, so equals
  // keep the order of `courses`.
  const chosen = sortBy(Object.values(courses), (course) => standingOf(course).courseStatus).filter(
    (course) =>
      fits('subjectId', subjects[course.subject]) &&
      fits('teacherId', course.teacher.id) &&
      fits('progress', termOf(course).isOver ? 2 : 1),
  );
  // With five chosen courses, an offset of 4 and a limit of 2, the page holds one course, `sent`
  // is 5 and `hasMore` is false. An offset beyond the end gives an empty page and comes back
  // unchanged.
  const page = chosen.slice(from, from + limit);
  const sent = from + page.length;
  return given({ lmclCourseList: page.map(courseEntry), hasMore: sent < chosen.length, offsetFlag: String(sent) });
}

/**
 * Sent as 1 or 0, not as a boolean.
 */
const hasLiveLesson = () => given({ studenthasliving: Number(lessonsOf().some(({ state }) => state === 'live')) });

export const study: readonly Route[] = [
  { method: 'GET', path: '/study/learn/lmclasstimetable', answer: forPupil(timetable) },
  { method: 'GET', path: '/study/learn/lmalltimetable', answer: forPupil(calendar) },
  { method: 'GET', path: '/study/learn/lmhaslivelesson', answer: forPupil(hasLiveLesson) },
  { method: 'GET', path: '/teachclass/lumera/outline', answer: forPupil(() => given(outline)) },
  { method: 'GET', path: '/teachcourse/velk/lmcourselist', answer: forPupil(courseList) },
];
