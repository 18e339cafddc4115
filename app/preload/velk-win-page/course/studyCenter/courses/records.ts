// The study configuration and the course list as the services send them, and the texts of a course's card.
import { listOf } from '@/enum/answers';
import { CourseState } from '../../states/lesson';

export type FilterValue = string | number;
export type Filter = Record<string, FilterValue | undefined>;

export interface Option {
  /** The field's value in the list request. An option without one stands for all courses: the field is left out. */
  values: FilterValue;
  showName: string;
  isDefault?: number | boolean;
}

/** Leaves out options with neither a name nor a value. PHP writes them as empty lists, whose `values` is a function. */
export const optionsOf = (options?: Option[]): Option[] =>
  listOf(options).filter(({ values, showName }) => showName || ['string', 'number'].includes(typeof values));

export interface StudyConfig {
  lmJumpInfo?: { lmLocalVideo?: { isHide?: number } };
  /** `selectName` and `tabType` name the field of the list request that they set. */
  lmSelectList?: { selectName: string; showName: string; optionList?: Option[] }[];
  lmTabInfo?: { tabType?: string; tabList?: Option[] };
}

export interface CourseEntry {
  lmclCourseInfo?: { courseId?: number; courseStatus?: number };
  lmclCardInfo?: {
    title?: string;
    subTitle?: string;
    lmclStatusList?: { type?: number; text?: string }[];
    lmclTeacherInfo?: { lmclMainTeacherList?: { teacherName?: string; teacherAvatar?: string }[] };
    lmclLabelList?: { iconImg?: string }[];
  };
}

export interface CoursePage {
  hasMore?: boolean | number;
  offsetFlag?: FilterValue;
  lmclCourseList?: CourseEntry[];
}

export type CourseInfo = CourseEntry['lmclCardInfo'] & CourseEntry['lmclCourseInfo'] & { isFirstEndCourse: boolean };

export const hasEnded = ({ lmclCourseInfo }: CourseEntry): boolean => lmclCourseInfo?.courseStatus === CourseState.End;

export function courseCardsOf(entries: readonly CourseEntry[]): CourseInfo[] {
  const firstEnded = entries.findIndex(hasEnded);
  return entries.map(({ lmclCourseInfo, lmclCardInfo }, n) => ({
    isFirstEndCourse: n === firstEnded,
    courseId: lmclCourseInfo?.courseId,
    courseStatus: lmclCourseInfo?.courseStatus,
    ...lmclCardInfo,
  }));
}

export function statusLineOf({ lmclStatusList }: CourseInfo): { text: string; isHighlighted: boolean } {
  const ofType = (wanted: number) => listOf(lmclStatusList).find(({ type }) => type === wanted)?.text;
  return { text: ofType(1) || ofType(0) || '可以开始学习啦～', isHighlighted: Boolean(ofType(1)) };
}
