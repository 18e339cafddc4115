// A lesson of the timetable service, and what its card says and does.
import { listOf } from '@/enum/answers';
import { $api } from '../../shell/api';
import { enterClassroom } from '../../shell/enterClassroom';
import { $toast } from '../../shell/widgets/toast';
import { answerToPress } from '../answers';
import { entryTypeOf, isWaiting } from '../states/lesson';
import { dayOfSeconds, schoolToday, startsIn } from './dates';

export interface LessonCard {
  courseId?: number;
  lessonId?: number;
  /** The course's name. */
  title?: string;
  /** The lesson's name. */
  subTitle?: string;
  timeTitle?: string;
  lessonStatus?: number;
  buttonTitle?: string;
  btnToast?: string;
  jumpUrl?: string;
  isMixRoom?: boolean;
  lmLabelList?: { iconUrl?: Partial<Record<TagColour, string>> }[];
  /** "YYYY-MM-DD" */
  day?: string;
  lmTeacherInfo?: { lmMainTeacherList?: { teacherName?: string }[] };
}

export type TagColour = 'orangeUrl' | 'greyUrl' | 'purpleUrl';

/** Times are in seconds. */
interface LessonDay {
  exactDate?: number;
  lmLessonList?: { lmCourseInfo?: { courseId?: number }; lmCardInfo?: LessonCard; lmLessonInfo?: LessonCard }[];
}

export interface TimeTableData {
  todayDate?: number;
  lmDateLessonList?: LessonDay[];
}

export const NO_LESSONS = '没有课程安排哦～';

/** How long a lesson's button must not have been pressed before the next press counts. */
export const BUTTON_REST_MS = 1500;

export function cardsOf({ exactDate, lmLessonList }: LessonDay): (LessonCard & { day: string })[] {
  const day = exactDate ? dayOfSeconds(exactDate) : schoolToday();
  return listOf(lmLessonList).map(({ lmCourseInfo, lmCardInfo, lmLessonInfo }) => ({
    ...{ courseId: lmCourseInfo?.courseId, day },
    ...lmCardInfo,
    ...lmLessonInfo,
  }));
}

const allCardsOf = ({ lmDateLessonList }: TimeTableData) => listOf(lmDateLessonList).flatMap(cardsOf);

/** The times at which the lessons begin, in milliseconds. */
export const startsOf = (timetable: TimeTableData): number[] =>
  allCardsOf(timetable).flatMap(({ timeTitle = '', day }) => startsIn(timeTitle, day));

export function teacherNames(teachers?: { teacherName?: string }[]): string {
  const names = listOf(teachers).flatMap(({ teacherName }) => teacherName || []);
  return names.slice(0, 2).join('、') + (names.length > 2 ? '等' : '');
}

function act(card: LessonCard, isDisabled: boolean): void {
  const { btnToast, courseId, lessonId, jumpUrl: roomUrl } = card;
  if (btnToast) {
    $toast({ msg: btnToast });
  } else if (lessonId && roomUrl && !isDisabled) {
    // If the room is not integrated, `enterClassroom` tells the pupil.
    const isIntegrateRoom = Boolean(card.isMixRoom);
    enterClassroom({ courseId, lessonId, roomUrl, type: entryTypeOf(card.lessonStatus), isIntegrateRoom });
  }
}

/** A lesson that waits may have begun since the page was loaded, so the school is asked first. */
export async function pressLessonButton(card: LessonCard, isDisabled = isWaiting(card.lessonStatus)): Promise<void> {
  if (!isWaiting(card.lessonStatus)) return act(card, isDisabled);
  const { courseId, lessonId, day } = card;
  const answer = await answerToPress($api.getTimeTable<TimeTableData>({ timePeriod: day && `${day},${day}` }));
  if (!answer) return;
  const present = allCardsOf(answer).find((one) => one.courseId === courseId && one.lessonId === lessonId) ?? card;
  act(present, isWaiting(present.lessonStatus));
}
