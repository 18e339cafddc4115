// A test as the school sends it, and the answers that it gets back.

export interface TestStatus {
  examId: number | string;
  /** 0 not started, 1 running, 2 ended. */
  status: 0 | 1 | 2;
  /** 0 begun but not submitted, 1 submitted, 2 never begun. */
  userStatus: 0 | 1 | 2;
  /** Seconds of the server's time. */
  startTime: number;
  /** How many questions it has. */
  exerciseNum: number;
}

export interface Question {
  tid: string | number;
  /** Set for a question in a group: the group's id, "_", and the question's place in the group, from 1. */
  littleTid?: string;
  /** True for a group: a text with several questions. */
  hasquestionList?: boolean | number;
  subquestionlist?: Question[];
  topicType: number;
  subjectTypeName: string;
  /** Contains markup, like the options and the explanation. */
  title: string;
  question?: { questionoptions: { select: string; content: string }[]; choose: string[] };
  analysis?: string;
  pointList?: { title: string }[];
}

/** The answer to a numbered question. Lists of answers are in the order of the numbers. */
export interface SavedAnswer {
  userAnswer?: string[] | null;
  isSign?: boolean | number;
  correct?: boolean | number;
  tid?: string | number;
  littleTid?: string;
}

export interface TestResult {
  /** Rank D means that the pupil did not take part. */
  basicInfo: { rank: 'S' | 'A' | 'B' | 'C' | 'D'; totalNum: number; rightNum: number };
  answerCardResult: (SavedAnswer | null)[];
  collectionList?: { isCollection?: boolean | number }[];
  scoreInfo?: { score: number };
}

export interface Paper {
  /** JSON text. If it has `classTestSwitch`, the questions have to be requested separately, a few at a time. */
  strData?: string;
  subject: Question[];
  /** The pupil's answers so far, and the seconds spent on them. */
  userOperation?: { examList?: (SavedAnswer | null)[] | null; longTime?: number };
  subjectInfomation?: { examid: number | string };
  /** Set only after class. */
  testResult?: TestResult;
}

export const TopicType = { multiple: 2, blanks: 14 } as const;

/** What the container opens with: the start, the questions or the result. */
export type ExamProps =
  { status: -1 | 0; data: TestStatus } | { status: 1; data: Paper } | { status: 2; data: TestResult };
