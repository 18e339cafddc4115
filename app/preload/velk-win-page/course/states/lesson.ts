// The numbers with which the study services describe lessons and courses.
export { BtnShowType, ExpandActionType, GuideStateClass } from './card';

export const LessonStatus = {
  WaitingLive: 1,
  Living: 2,
  WaitingPlayback: 3,
  Playback: 4,
  WaitingRecorded: 5,
  Recorded: 6,
} as const;

export const CourseState = { Living: 0, Doing: 1, End: 2 } as const;

/** The `behavior` that is reported to tracking for a click in the timetable. */
export const CardClickKind = { DayClick: 1, ButtonClick: 2, ChapterClick: 3 } as const;

const waiting: readonly unknown[] = [
  LessonStatus.WaitingLive,
  LessonStatus.WaitingPlayback,
  LessonStatus.WaitingRecorded,
];

export const isWaiting = (lessonStatus?: number): boolean => waiting.includes(lessonStatus);

/** Returns the `type` for `enterClassroom`. A recorded lesson also takes place in the live room. */
export const entryTypeOf = (lessonStatus?: number): 0 | 1 => (lessonStatus === LessonStatus.Playback ? 1 : 0);
