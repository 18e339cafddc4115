// The test of a class: its paper, what the pupil has answered so far, and the result.
import type { Answer, SchoolRequest } from '../answers';
import { forPupil, given, refused } from '../services/envelope';
import { formFields } from '../services/form';
import { pupilOf } from '../services/passport';
import type { Route } from '../services/route';
import { lessonById, now } from '../world';
import { numberedQuestions, paper } from './paper';

/**
 * One entry of the list that the page sends. Results pair entries with questions by their place in
 * the list; the ids serve to pick out parts of the paper.
 */
interface GivenAnswer {
  tid: number;
  littleTid: string;
  userAnswer: string[];
  isSign: number;
}

/**
 * One pupil's progress in one test. Saving and submitting change it in place.
 */
interface Work {
  startTime: number;
  examList: GivenAnswer[];
  longTime: number;
  isSubmitted: boolean;
  /** Questions in the pupil's book of wrong answers. */
  notes: Set<string>;
}

/**
 * Keyed by pupil and lesson, such as '5-7001'. It is held in memory, so a restart of the process
 * forgets all progress.
 */
const works = new Map<string, Work>();

/** The test of a lesson has the lesson's id. */
function workOf(request: SchoolRequest, lessonId: unknown): Work {
  const key = `${pupilOf(request)}-${String(lessonId)}`;
  // The first request for a test creates its record, whichever route it uses, and sets the start
  // 65 seconds before that moment. For a known key this fresh record is dropped.
  const fresh: Work = { startTime: now() - 65, examList: [], longTime: 0, isSubmitted: false, notes: new Set() };
  if (!works.has(key)) works.set(key, fresh);
  return works.get(key)!;
}

/**
 * An empty littleTid falls back to the tid, so a question without parts still has a name.
 */
const nameOf = (one: { tid: number; littleTid?: string }): string => one.littleTid || String(one.tid);

/**
 * Compares the choices as joined text, so their order counts. A missing answer is treated as an
 * empty list.
 */
const isRight = (answer: GivenAnswer | undefined, place: number): boolean =>
  numberedQuestions[place].question.choose.join() === (answer?.userAnswer ?? []).join();

/**
 * Builds a row for each numbered question, even before anything is saved: absent answers become
 * empty lists with isSign 0.
 */
function resultOf({ examList, isSubmitted, notes }: Work): object {
  const answerCardResult = numberedQuestions.map((one, n) => ({
    tid: one.tid,
    littleTid: 'littleTid' in one ? one.littleTid : '',
    userAnswer: examList[n]?.userAnswer ?? [],
    isSign: examList[n]?.isSign ?? 0,
    correct: Number(isRight(examList[n], n)),
  }));
  const [totalNum, rightNum] = [answerCardResult.length, answerCardResult.filter(({ correct }) => correct).length];
  const share = rightNum / totalNum;
  // Before submission the rank is D whatever the answers. Afterwards, of 10 questions, 10 right
  // give S, 7 give A, 4 give B and 3 give C.
  const rank = !isSubmitted ? 'D' : share === 1 ? 'S' : share >= 0.7 ? 'A' : share >= 0.4 ? 'B' : 'C';
  return {
    basicInfo: { rank, totalNum, rightNum },
    answerCardResult,
    collectionList: numberedQuestions.map((one) => ({ isCollection: Number(notes.has(nameOf(one))) })),
    scoreInfo: { score: rightNum },
  };
}

const saved = ({ examList, longTime }: Work) => ({ examList, longTime });

function statusOf(request: SchoolRequest): Answer {
  const { lessonId } = request.query;
  const { startTime, isSubmitted, examList } = workOf(request, lessonId);
  // 1 means submitted, 0 means that answers are saved but not submitted, and 2 means that nothing
  // is saved yet.
  const userStatus = isSubmitted ? 1 : examList.length > 0 ? 0 : 2;
  return given({ examId: Number(lessonId), status: 1, userStatus, startTime, exerciseNum: numberedQuestions.length });
}

/**
 * In class the answer contains only the ids of the questions, and the page asks for them in parts. After class it
 * contains the whole paper.
 */
function paperOf(request: SchoolRequest): Answer {
  const { lessonId } = request.query;
  const lesson = lessonById(lessonId);
  if (!lesson) return refused('没有这节课');
  const work = workOf(request, lessonId);
  // Submitting early opens the whole paper, with the result, to this pupil even while the lesson
  // is still running.
  const isWhole = work.isSubmitted || lesson.state === 'over';
  return given({
    strData: JSON.stringify({ classTestSwitch: !isWhole }),
    subject: isWhole ? paper : paper.map(({ tid }) => ({ tid })),
    userOperation: saved(work),
    subjectInfomation: { examid: Number(lessonId) },
    ...(isWhole && { testResult: resultOf(work) }),
  });
}

function partOf(request: SchoolRequest): Answer {
  const { tidList, lessonId } = formFields(request);
  // A missing list is read as empty and refused like one with more than 5 ids.
  const tids = JSON.parse(tidList || '[]') as number[];
  if (tids.length === 0 || tids.length > 5) return refused('题目数量错误');
  const work = workOf(request, lessonId);
  // Keeps just the answers to the requested questions, so places in this shorter list no longer
  // match the numbered questions. It must come after the spread below to replace the full list.
  const examList = work.examList.filter(({ tid }) => tids.includes(tid));
  return given({
    subject: paper.filter(({ tid }) => tids.includes(tid)),
    userOperation: { ...saved(work), examList },
    subjectInfomation: { examid: Number(lessonId) },
  });
}

/**
 * Shared by saving and submitting. Once submitted, the work is frozen: a repeated submission gets
 * the first result again and its new answers are ignored, while a late save is refused.
 */
function take(request: SchoolRequest, text: string | undefined, examId: string, isSubmitted: boolean): Answer {
  const work = workOf(request, examId);
  const { longTime, examlist } = JSON.parse(text || '{}') as { longTime?: number; examlist?: GivenAnswer[] };
  if (work.isSubmitted) return isSubmitted ? given(resultOf(work)) : refused('已经交卷了');
  // The list needs an entry for every numbered question, even an unanswered one, because results
  // are read by place. Missing text is parsed as an empty record and refused here.
  if (examlist?.length !== numberedQuestions.length) return refused('答案不完整');
  Object.assign(work, { examList: examlist, longTime, isSubmitted });
  return given(isSubmitted ? resultOf(work) : {});
}

function submit(request: SchoolRequest): Answer {
  const { answerInfo, examId } = formFields(request);
  return take(request, answerInfo, examId, true);
}

function keep(request: SchoolRequest): Answer {
  const { synData, examId } = formFields(request);
  return take(request, synData, examId, false);
}

function changeNotes(request: SchoolRequest): Answer {
  const { lessonId, tId, tIds } = request.query;
  const { notes } = workOf(request, lessonId);
  // A single tId means add; without it, tIds holds a JSON list of ids to remove. An absent list
  // changes nothing and still succeeds.
  const ids = tId ? [tId] : (JSON.parse(tIds || '[]') as unknown[]).map(String);
  const known = new Set(numberedQuestions.map(nameOf));
  // All ids are checked before the first change, so one unknown id leaves the notes as they were.
  if (!ids.every((id) => known.has(id))) return refused('没有这道题');
  for (const id of ids) {
    if (tId) notes.add(id);
    else notes.delete(id);
  }
  return given({});
}

/**
 * The two routes for notes share one handler, so the query parameter, not the path, decides
 * between adding and deleting.
 */
export const classTest: readonly Route[] = [
  { method: 'GET', path: '/course/exam/status', answer: forPupil(statusOf) },
  { method: 'GET', path: '/course/exam/paper', answer: forPupil(paperOf) },
  { method: 'POST', path: '/course/exam/part', answer: forPupil(partOf) },
  {
    method: 'GET',
    path: '/course/exam/result',
    answer: forPupil((request) => given({ testResult: resultOf(workOf(request, request.query.examId)) })),
  },
  { method: 'POST', path: '/course/exam/submit', answer: forPupil(submit) },
  { method: 'POST', path: '/course/exam/keep', answer: forPupil(keep) },
  { method: 'GET', path: '/course/exam/addnote', answer: forPupil(changeNotes) },
  { method: 'GET', path: '/course/exam/deletenotes', answer: forPupil(changeNotes) },
];
