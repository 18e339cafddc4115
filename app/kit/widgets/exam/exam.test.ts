// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type App, createApp, h, nextTick, ref } from 'vue';
import { GLOBAL_VUE } from '../base/bus';
import type { CallbackRequest, HostApi } from '../base/hostApi';
import AfterExam from './AfterExam.vue';
import BeforeExam from './BeforeExam.vue';
import { answerRecords, choose, entriesOf, unanswered } from './entries';
import { fetchClassExamData, handleClassExamInfo, setApiMethod } from './handleClassExam';
import { examPage } from './host';
import InExam from './InExam.vue';
import type { ExamProps, Paper, Question, SavedAnswer, TestResult, TestStatus } from './records';
import { stickyPlace } from './useStickyText';
import { clockText } from './useTestClock';

const question = (tid: number, more: Partial<Question> = {}): Question => ({
  ...{ tid, topicType: 1, subjectTypeName: '单选题', title: `题 ${tid}` },
  question: { questionoptions: ['A', 'B', 'C'].map((select) => ({ select, content: select })), choose: ['A'] },
  ...more,
});
const group = (tid: number, topicType: number, size: number): Question => ({
  ...question(tid, { topicType }),
  hasquestionList: true,
  subquestionlist: Array.from({ length: size }, () => question(tid)),
});

/** Requests wait here until a test answers them. */
let asked: CallbackRequest[];
const api = ((request: CallbackRequest) => void asked.push(request)) as HostApi;
const answer = (request: CallbackRequest, data?: unknown, errNo = 0): void =>
  request.success({ errNo, data: data as never });
const named = (url: string): CallbackRequest[] => asked.filter((one) => one.url === url);

beforeEach(() => {
  asked = [];
  setApiMethod(api, 7);
  examPage.LESSON_STATUS_DATA = { examInfo: {} };
  vi.spyOn(console, 'warn').mockReturnValue();
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('questions and those of groups are numbered through; groups are not', () => {
  const saved: SavedAnswer[] = [{ userAnswer: ['B'], isSign: 1 }, {}, { userAnswer: null, correct: 1 }];
  const entries = entriesOf([question(1), group(2, 14, 2), question(3)], saved, [{}, { isCollection: 1 }]);
  expect(entries.map(({ number, littleTid, title }) => [number, littleTid, title])).toEqual([
    [1, '', '题 1'],
    [0, '', '题 2'],
    [2, '2_1', '第<b>1</b>个空'],
    [3, '2_2', '第<b>2</b>个空'],
    [4, '', '题 3'],
  ]);
  expect(entries[0]).toMatchObject({ selectedOption: ['B'], isSign: true, isCollect: false });
  expect(entriesOf([question(1)], null, null)).toMatchObject([{ selectedOption: [], isCollect: false }]);
  expect([entries[2].isCollect, entries[3].isCorrect, unanswered(entries)]).toEqual([true, true, 3]);
  expect(answerRecords(entries).map(({ num, isLittle }) => [num, isLittle])).toEqual([
    [1, 0],
    [2, 1],
    [3, 1],
    [4, 0],
  ]);
});

test.each([
  [1, ['A', 'A'], []],
  [1, ['A', 'C'], ['C']],
  [2, ['C', 'A'], ['A', 'C']],
  [2, ['C', 'A', 'C'], ['A']],
])('in a question of type %i the clicks %j leave %j', (topicType, clicks, chosen) => {
  const [entry] = entriesOf([question(1, { topicType })]);
  for (const label of clicks) choose(entry, label);
  expect(entry.selectedOption).toEqual(chosen);
});

test('a long paper comes in fives and is put together in its order', async () => {
  const [done, failed] = [vi.fn<(paper: Paper) => void>(), vi.fn()];
  const subject = Array.from({ length: 12 }, (_, n) => question(n + 1));

  const load = async (classTestSwitch: unknown): Promise<CallbackRequest[]> => {
    asked = [];
    void fetchClassExamData(done, failed);
    answer(asked[0], { strData: JSON.stringify({ classTestSwitch }), subject });
    await vi.waitFor(() => expect(asked).toHaveLength(4));
    return asked.slice(1);
  };
  const part = (request: CallbackRequest) => {
    const { tidList } = request.data as unknown as { tidList: number[] };
    return {
      subject: tidList.map((tid) => question(tid)),
      userOperation: { longTime: tidList[0], examList: tidList.map((tid) => ({ tid })) },
    };
  };
  const [last, middle, first] = await load(true);
  for (const request of [middle, first, last]) answer(request, part(request));
  await vi.waitFor(() => expect(done).toHaveBeenCalled());
  const [paper] = done.mock.calls[0];
  expect(paper.subject.map(({ tid }) => tid)).toEqual(subject.map(({ tid }) => tid));
  expect(paper.userOperation?.examList?.map((saved) => saved?.tid)).toEqual(subject.map(({ tid }) => tid));
  expect(paper.userOperation?.longTime).toBe(1);

  const again = await load('1');
  answer(again[0], undefined, 1);
  for (const request of again.slice(1)) answer(request, part(request));
  await new Promise((next) => setTimeout(next));
  expect([done.mock.calls.length, failed.mock.calls.length]).toEqual([1, 0]);

  void fetchClassExamData(done, failed);
  answer(asked.at(-1)!, { strData: '{"classTestSwitch":false}', subject });
  void fetchClassExamData(done, failed);
  answer(asked.at(-1)!, undefined, 3);
  await vi.waitFor(() => expect(failed).toHaveBeenCalledWith({ errNo: 3, data: undefined }));
  expect(done.mock.calls[1][0].subject).toEqual(subject);
});

test('answers stay with their questions if the school leaves out those that the pupil has not given', async () => {
  const done = vi.fn<(paper: Paper) => void>();
  const subject = [question(1), group(2, 1, 2), ...[3, 4, 5, 6, 7].map((tid) => question(tid))];
  void fetchClassExamData(done);
  answer(asked[0], { strData: '{"classTestSwitch":true}', subject });
  await vi.waitFor(() => expect(asked).toHaveLength(3));
  answer(asked[1], { subject: subject.slice(5), userOperation: { examList: { 1: { userAnswer: ['C'] } } } });
  answer(asked[2], {
    subject: subject.slice(0, 5),
    userOperation: { examList: { 0: { userAnswer: ['A'] }, 2: { userAnswer: ['B'] } } },
  });
  await vi.waitFor(() => expect(done).toHaveBeenCalled());
  const [{ userOperation, ...paper }] = done.mock.calls[0];
  const entries = entriesOf(paper.subject, userOperation?.examList);
  const answered = entries.filter(({ selectedOption }) => selectedOption.length > 0);
  expect(answered.map(({ tid, littleTid, selectedOption }) => [littleTid || tid, ...selectedOption])).toEqual([
    [1, 'A'],
    ['2_2', 'B'],
    [7, 'C'],
  ]);
});

test.each([
  [0, 2, undefined, undefined],
  [1, 2, undefined, 0],
  [1, 0, 'getClassExamInfo', 1],
  [1, 1, 'getClassExamResult', 2],
  [2, 0, 'getClassExamResult', 2],
  [2, 2, undefined, undefined],
])('a test of status %i, to its pupil %i, asks for %s and shows %s', async (status, userStatus, url, shown) => {
  const show = vi.fn<(exam: ExamProps) => void>();
  GLOBAL_VUE.on('classExamShow', show);
  handleClassExamInfo({ examId: 5, status, userStatus, startTime: 1, exerciseNum: 2 } as TestStatus);
  expect(asked.map((request) => request.url)).toEqual(url ? [url] : []);
  for (const request of asked) answer(request, { subject: [], testResult: {} });
  await new Promise((next) => setTimeout(next));
  expect(show.mock.calls.map(([exam]) => exam.status)).toEqual(shown === undefined ? [] : [shown]);
  GLOBAL_VUE.off('classExamShow', show);
});

test.each([
  [50, 40, -1, 180],
  [150, 40, 0, 0],
  [380, 40, 0, 20],
  [500, 40, -1, 180],
  [650, 0, 1, 0],
])('scrolled to %i, with a text of %i, the text of group %i has slid up by %i', (scrollTop, height, index, slid) => {
  const ranges = [
    { top: 100, bottom: 400 },
    { top: 600, bottom: 900 },
  ];
  expect(stickyPlace(ranges, scrollTop, height)).toEqual({ index, translateY: slid });
});

test.each([
  [0, '00:00:00'],
  [3725.9, '01:02:05'],
])('%d seconds read %s', (seconds, text) => expect(clockText(seconds)).toBe(text));

let app: App | undefined;
afterEach(() => {
  app?.unmount();
  document.body.replaceChildren();
});

function openPaper(title = '题') {
  const heard = { onGetResult: vi.fn<(result: TestResult) => void>(), onHide: vi.fn(), onHideExitDialog: vi.fn() };
  const examData = { subject: [question(1, { title }), question(2)], subjectInfomation: { examid: 5 } };
  const exit = ref(false);
  const place = document.body.appendChild(document.createElement('div'));
  app = createApp(() =>
    h(InExam, { examData, api, isInClass: true, isShowExitDialog: exit.value, lessonId: 7, courseId: 8, ...heard }),
  );
  app.mount(place);
  const click = (text: string): void =>
    [...document.querySelectorAll<HTMLElement>('button, .show [role=button]')]
      .find((one) => one.textContent.trim() === text)!
      .click();
  return { ...heard, click, exit };
}
const shownDialog = (): string | undefined => document.querySelector('.show .mainMsg')?.textContent;

test('a paper that comes after the teacher has collected them is not opened', async () => {
  const [onStartTest, onHide] = [vi.fn(), vi.fn()];
  app = createApp(BeforeExam, { examTime: '', exerciseNum: 2, api, lessonId: 7, onStartTest, onHide });
  app.mount(document.body.appendChild(document.createElement('div')));
  const start = document.querySelector('button')!;
  start.click();
  GLOBAL_VUE.emit('classExamSubmit');
  expect([onHide.mock.calls.length, examPage.LESSON_STATUS_DATA.examInfo.status]).toEqual([1, 2]);
  answer(asked[0], { subject: [] });
  await new Promise((next) => setTimeout(next));
  expect(onStartTest).not.toHaveBeenCalled();
  start.click();
  answer(asked[1], { subject: [] });
  await vi.waitFor(() => expect(onStartTest).toHaveBeenCalledOnce());
});

test('after class, a paper looks the same if its lists come as records with an empty entry', () => {
  const withGaps = <Entry>(list: Entry[]) => Object.fromEntries([null, ...list].map((entry, n) => [2 * n, entry]));
  const looks = [<Entry>(list: Entry[]): unknown => list, withGaps].map((write) => {
    const { questionoptions, choose: right } = question(1).question!;
    const own = { question: { questionoptions: write(questionoptions), choose: write(right) } };
    const subject = write([{ ...question(1), ...own, pointList: write([{ title: '约分' }]) }]);
    const testResult = { basicInfo: { rank: 'C' }, answerCardResult: [{ userAnswer: write(['B']), correct: 0 }, null] };
    const shared = { api, isInClass: false, lessonId: 7, courseId: 8 };
    const place = document.body.appendChild(document.createElement('div'));
    const page = createApp(() => [
      h(InExam, { ...shared, examData: { subject, testResult } as Paper }),
      h(AfterExam, { ...shared, examData: testResult as TestResult }),
    ]);
    page.mount(place);
    const text = place.textContent;
    page.unmount();
    return text;
  });
  expect(looks[0]).toMatch(/正确答案：A我的答案：B.*约分.*1、B.*2、未做/);
  expect(looks[1]).toBe(looks[0]);
});

test('the result numbers its answers like the questions, also if it comes as a record with a gap', () => {
  const answerCardResult = { 0: { userAnswer: ['A'] }, 2: { userAnswer: ['B'] } };
  const examData = { basicInfo: { rank: 'C' }, answerCardResult } as unknown as TestResult;
  app = createApp(AfterExam, { examData, isInClass: false });
  app.mount(document.body.appendChild(document.createElement('div')));
  expect([...document.querySelectorAll('li')].map(({ textContent }) => textContent.trim())).toEqual(['1、A', '3、B']);
});

test('a test that could not be loaded says so, and can be loaded again', async () => {
  const onStartTest = vi.fn();
  app = createApp(BeforeExam, { examTime: '', exerciseNum: 2, api, lessonId: 7, onStartTest });
  app.mount(document.body.appendChild(document.createElement('div')));
  const start = document.querySelector('button')!;
  start.click();
  asked[0].error();
  await vi.waitFor(() => expect(start.textContent).toBe('点击重试'));
  expect(document.querySelector('[role=alert]')?.textContent).toBe('加载失败，请重试');
  start.click();
  answer(asked[1], { subject: [] });
  await vi.waitFor(() => expect(onStartTest).toHaveBeenCalledOnce());
});

test('markup of a question runs nothing', () => {
  openPaper('<b>题</b><img src="x:" onerror="alert()"><script>alert()</script><a href="javascript:alert()">x</a>');
  expect(document.querySelector('.title b')?.textContent).toBe('题');
  expect(document.body.innerHTML).not.toMatch(/alert/);
});

test('the teacher collects while the pupil is submitting: both answers count as they come', async () => {
  const { click, onGetResult } = openPaper();
  click('提交');
  expect(shownDialog()).toBe('还有2道题未作答，确认提交试卷吗？');
  click('确定');
  const [own] = named('submitTestPaper');
  own.error();
  await vi.waitFor(() => expect(document.querySelector('[role=alert]')?.textContent).toBe('提交失败，请重试'));

  GLOBAL_VUE.emit('classExamSubmit');
  await nextTick();
  expect(document.querySelector('.live-toast.showZB')?.textContent).toBe('老师收卷中');
  expect([examPage.LESSON_STATUS_DATA.examInfo.status, document.querySelector('[role=alert]')]).toEqual([2, null]);
  named('submitTestPaper')[1].error();
  await vi.waitFor(() => expect(shownDialog()).toBe('网络状态不佳，提交失败'));
  expect(document.querySelector('.showZB')).toBeNull();
  click('重新提交');
  const result = { basicInfo: { rank: 'S' } };
  answer(named('submitTestPaper')[2], result);
  await vi.waitFor(() => expect(onGetResult).toHaveBeenCalledExactlyOnceWith(result));
});

test('answers that could not be kept as the pupil left are brought again', async () => {
  vi.useFakeTimers();
  const { click, exit, onHide } = openPaper();
  exit.value = true;
  await nextTick();
  expect(shownDialog()).toBe('确定要直接退出吗？');
  click('确认');
  expect(onHide).toHaveBeenCalled();
  named('syncClassExam')[0].error();
  await vi.advanceTimersByTimeAsync(4999);
  expect([document.querySelector('.showZB')?.textContent, named('syncClassExam').length]).toEqual([
    '网络不佳，作答还没有保存，正在重试',
    1,
  ]);
  await vi.advanceTimersByTimeAsync(1);
  named('syncClassExam')[1].success();
  await vi.advanceTimersByTimeAsync(60_000);
  expect([document.body.textContent.includes('作答已保存'), named('syncClassExam').length]).toEqual([true, 2]);
});

test('answers that the school refuses to keep are not brought again, and the pupil is told', async () => {
  vi.useFakeTimers();
  const { click, exit } = openPaper();
  exit.value = true;
  await nextTick();
  click('确认');
  named('syncClassExam')[0].success({ errNo: 3 });
  await vi.advanceTimersByTimeAsync(100);
  expect(document.querySelector('.showZB')?.textContent).toBe('作答没有保存成功，请打开试卷提交');
  await vi.advanceTimersByTimeAsync(60_000);
  expect(named('syncClassExam')).toHaveLength(1);
});
