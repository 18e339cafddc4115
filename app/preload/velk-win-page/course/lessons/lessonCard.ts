// A lesson of the timetable service, and what its card says and does.
import { enterClassroom } from '../../shell/enterClassroom';
import { $toast } from '../../shell/widgets/toast';
import { listOf } from '../answers';
import { entryTypeOf, isWaiting } from '../states/lesson';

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
  lmTeacherInfo?: { lmMainTeacherList?: { teacherName?: string }[] };
}

export type TagColour = 'orangeUrl' | 'greyUrl' | 'purpleUrl';

export interface LessonItem {
  lmCourseInfo?: { courseId?: number };
  lmCardInfo?: LessonCard;
  lmLessonInfo?: LessonCard;
}

/** Times are in seconds. */
export interface TimeTableData {
  todayDate?: number;
  lmDateLessonList?: { exactDate?: number; lmLessonList?: LessonItem[] }[];
}

export const NO_LESSONS = '没有课程安排哦～';

/** How long a lesson's button must not have been pressed before the next press counts. */
export const BUTTON_REST_MS = 1500;

export const cardOf = ({ lmCourseInfo, lmCardInfo, lmLessonInfo }: LessonItem): LessonCard => ({
  courseId: lmCourseInfo?.courseId,
  ...lmCardInfo,
  ...lmLessonInfo,
});

export function teacherNames(teachers?: { teacherName?: string }[]): string {
  const names = listOf(teachers).flatMap(({ teacherName }) => teacherName || []);
  return names.slice(0, 2).join('、') + (names.length > 2 ? '等' : '');
}

export function pressLessonButton(card: LessonCard, isDisabled = isWaiting(card.lessonStatus)): void {
  const { btnToast, courseId, lessonId, jumpUrl: roomUrl } = card;
  if (btnToast) {
    $toast({ msg: btnToast });
  } else if (lessonId && roomUrl && !isDisabled) {
    // If the room is not integrated, `enterClassroom` tells the pupil.
    const isIntegrateRoom = Boolean(card.isMixRoom);
    enterClassroom({ courseId, lessonId, roomUrl, type: entryTypeOf(card.lessonStatus), isIntegrateRoom });
  }
}
