// The answer of the course preview service, which determines every label, look and address. Any field may be missing.
import { listOf } from '@/enum/answers';
import { schoolToday, startsIn } from '../lessons/dates';
import { ExpandActionType } from '../states/lesson';

/** A tracking event: its name, and its attributes beside it. */
export interface LogInfo extends Record<string, unknown> {
  nodeName?: string;
}

/** A link to a page. Without an address, `toast` tells the pupil why. */
export interface Link {
  url?: string;
  toast?: string;
}

export interface HeaderAction extends Link {
  text?: string;
  icon?: string;
  show?: boolean;
  inMore?: boolean;
  lmLogInfo?: LogInfo;
}

export interface ActionButton extends Link {
  text?: string;
  icon?: string;
  /** A `GuideState`. */
  status?: number;
  /** A `BtnShowType`. */
  showType?: number;
}

export interface Action {
  /** An `ExpandActionType`. */
  type?: number;
  isMinor?: number;
  icon?: string;
  title?: string;
  subTitle?: string;
  lmTimeList?: { desc?: string; current?: boolean }[];
  lmPlaybackList?: (Link & { title?: string })[];
  lmBtn?: ActionButton;
}

export interface LessonCard {
  title?: string;
  subTitle?: string;
  label?: string;
  lessonId?: number;
  /** The card that the service regards as current. */
  isExpand?: boolean;
  lmTips?: { title?: string; num?: string | number };
  lmLogInfo?: LogInfo;
  lmExpandList?: Action[];
}

export interface Section {
  index: number;
  nodeText?: string;
  lmCardList: LessonCard[];
}

export interface Teacher {
  avatar?: string;
  name?: string;
}

export interface Contact extends Teacher {
  qrcode?: string;
  wxNumber?: string;
}

export interface CoursePreview {
  lmCourseInfo?: { courseName?: string; formatTime?: string; startTime?: number; stopTime?: number };
  lmFuncBtnInfo?: HeaderAction[];
  lmCustomerServiceInfo?: HeaderAction;
  lmSectionList?: Partial<Section>[];
  lmTeacherInfo?: {
    teacherTitle?: string;
    assistantTitle?: string;
    lmTeacherList?: Teacher[];
    lmAssistantList?: Teacher[];
  };
  lmWxInfo?: Contact;
  lmOfficialAccountInfo?: Contact;
}

/** The ids of the cards contain their section's index. If the service has not given each its own, the places count. */
function sectionsOf(list: CoursePreview['lmSectionList']): Section[] {
  const sections = listOf(list);
  const isNumbered = new Set(sections.flatMap(({ index }) => index ?? [])).size === sections.length;
  return sections.map(({ index, nodeText, lmCardList }, place) => ({
    index: isNumbered ? index! : place,
    nodeText,
    lmCardList: listOf(lmCardList),
  }));
}

export const courseDetailOf = ({ lmTeacherInfo: teachers, ...answer }: CoursePreview) => ({
  courseInfo: answer.lmCourseInfo ?? {},
  funcBtnList: listOf(answer.lmFuncBtnInfo),
  sectionList: sectionsOf(answer.lmSectionList),
  customerServiceInfo: answer.lmCustomerServiceInfo ?? {},
  teacherInfo: {
    teacherTitle: teachers?.teacherTitle ?? '',
    assistantTitle: teachers?.assistantTitle ?? '',
    teacherList: listOf(teachers?.lmTeacherList),
    assistantList: listOf(teachers?.lmAssistantList),
  },
  wxInfo: answer.lmWxInfo ?? {},
  wxOfficialAccountInfo: answer.lmOfficialAccountInfo ?? {},
});

export const leadsToRoom = ({ type }: Action): boolean => type === ExpandActionType.GOTO_ROOM;

export const roomActionsOf = ({ lmExpandList }: LessonCard): Action[] => listOf(lmExpandList).filter(leadsToRoom);

export const cardsOf = (sections: Section[]): LessonCard[] => sections.flatMap(({ lmCardList }) => lmCardList);

/** The times at which the lessons begin, in milliseconds. */
export function startsOf(sections: Section[]): number[] {
  const today = schoolToday();
  return cardsOf(sections).flatMap((card) =>
    startsIn([card, ...roomActionsOf(card)].map(({ subTitle }) => subTitle).join(' '), today),
  );
}

export type CourseDetailData = ReturnType<typeof courseDetailOf>;
