// The test as the pupil sees it: a single list of questions, with the texts of groups between them.
import { listOf } from '@/enum/answers';
import type { Question, SavedAnswer, TestResult } from './records';
import { TopicType } from './records';

export interface Entry {
  /** The entry is the text of a group, without options or a number. */
  hasSubQuestion: boolean;
  /** The question's number, from 1. A group has 0. */
  number: number;
  tid: string | number;
  littleTid: string;
  isLittle: 0 | 1;
  topicType: number;
  subjectTypeName: string;
  title: string;
  question?: Question['question'];
  analysis: string;
  point: string;
  selectedOption: string[];
  isSign: boolean;
  isCorrect: boolean;
  isCollect: boolean;
}

type Collections = TestResult['collectionList'] | null;

export function entriesOf(
  subject: readonly Question[],
  saved?: readonly (SavedAnswer | null)[] | null,
  collections?: Collections,
): Entry[] {
  let count = 0;

  function entry(question: Question, more: Partial<Entry> = {}): Entry {
    const number = more.hasSubQuestion ? 0 : ++count;
    const answer = saved?.[number - 1];
    return {
      hasSubQuestion: false,
      number,
      tid: question.tid,
      littleTid: '',
      isLittle: 0,
      topicType: question.topicType,
      subjectTypeName: question.subjectTypeName,
      title: question.title,
      question: question.question,
      analysis: question.analysis ?? '',
      point: listOf(question.pointList)
        .map(({ title }) => title)
        .join(''),
      selectedOption: listOf(answer?.userAnswer).sort(),
      isSign: Boolean(Number(answer?.isSign)),
      isCorrect: Boolean(Number(answer?.correct)),
      isCollect: Boolean(Number(collections?.[number - 1]?.isCollection)),
      ...more,
    };
  }

  return listOf(subject).flatMap((question) => {
    if (!question.hasquestionList) return entry(question);
    const parts = listOf(question.subquestionlist).map((part, n) => {
      const littleTid = part.littleTid ?? `${question.tid}_${n + 1}`;
      const title = question.topicType === TopicType.blanks ? `第<b>${n + 1}</b>个空` : part.title;
      return { part: { ...part, tid: part.tid ?? question.tid, title }, littleTid };
    });
    return [
      entry(question, { hasSubQuestion: true, question: undefined }),
      ...parts.map(({ part, littleTid }) => entry(part, { littleTid, isLittle: 1 })),
    ];
  });
}

export const numbered = (entries: readonly Entry[]): Entry[] => entries.filter(({ hasSubQuestion }) => !hasSubQuestion);

export const unanswered = (entries: readonly Entry[]): number =>
  numbered(entries).filter(({ selectedOption }) => selectedOption.length === 0).length;

export function choose(entry: Entry, label: string): void {
  const { selectedOption: chosen, topicType } = entry;
  const others = topicType === TopicType.multiple ? chosen.filter((one) => one !== label) : [];
  entry.selectedOption = chosen.includes(label) ? others : [...others, label].sort();
}

export const answerRecords = (entries: readonly Entry[]) =>
  numbered(entries).map(({ tid, isLittle, littleTid, selectedOption, isSign, topicType, subjectTypeName, number }) => ({
    tid,
    isLittle,
    littleTid,
    userAnswer: selectedOption,
    isSign: isSign ? 1 : 0,
    topicType,
    topicTypeName: subjectTypeName,
    num: number,
  }));
