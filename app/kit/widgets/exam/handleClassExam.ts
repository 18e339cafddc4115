// Decides from a test's status what the page shows, and loads the paper.
import { chunk } from 'lodash-es';
import { listOf, withNumbers } from '@/enum/answers';
import { GLOBAL_VUE } from '../base/bus';
import { byCallback, type HostApi, Refused } from '../base/hostApi';
import { define } from '../base/registry';
import { entriesOf, numbered } from './entries';
import { examPage, showTestButton } from './host';
import type { Paper, TestResult, TestStatus } from './records';

const BATCH = 5;

let api: HostApi;
let lessonId: number | string;

export function setApiMethod(request: HostApi, lesson: number | string): void {
  [api, lessonId] = [request, lesson];
}

function join(batches: Paper[]): Paper {
  // An answer belongs to the question with the same place, and the service may leave out places without an answer.
  const examList = batches.flatMap(({ subject, userOperation }) =>
    numbered(entriesOf(subject)).map((_, place) => userOperation?.examList?.[place] ?? null),
  );
  return {
    ...batches[0],
    subject: batches.flatMap(({ subject }) => listOf(subject)),
    userOperation: { ...batches[0].userOperation, examList },
  };
}

/** If a part of the paper cannot be loaded, nothing changes and the pupil can try again. */
export async function fetchClassExamData(
  done: (paper: Paper) => void,
  failed?: (reason: unknown) => void,
): Promise<void> {
  let paper: Paper;
  let isInBatches: boolean;
  try {
    paper = await byCallback<Paper>(api, 'getClassExamInfo', { lessonId, type: 1, source: 'win' });
    const { classTestSwitch } = JSON.parse(paper.strData || '{}') as { classTestSwitch?: boolean | number | string };
    isInBatches = Boolean(Number(classTestSwitch));
  } catch (reason) {
    failed?.(reason instanceof Refused ? reason.answer : reason);
    return;
  }
  if (!isInBatches) return done(paper);
  const ids = chunk(
    listOf(paper.subject).map(({ tid }) => tid),
    BATCH,
  );
  // The last batch is requested first.
  const asked = ids.toReversed().map((tidList) => byCallback<Paper>(api, 'getClassExamInfoV2', { tidList }, 'post'));
  const batches = await Promise.all(asked).catch((reason: unknown) =>
    console.warn('A part of the test is missing', reason),
  );
  if (batches) done(join(batches.toReversed()));
}

export function handleClassExamInfo(given: TestStatus): void {
  const test = withNumbers(given);
  const { examId, status, userStatus } = test;
  examPage.examId = examId;
  if (status !== 0) showTestButton();
  if (userStatus === 1 || (status === 2 && userStatus !== 2)) {
    byCallback<{ testResult: TestResult }>(api, 'getClassExamResult', { examId, examType: 1 }).then(
      ({ testResult }) => GLOBAL_VUE.emit('classExamShow', { status: 2, data: testResult }),
      (reason: unknown) => console.warn('No result of the test', reason),
    );
  } else if (status === 1 && userStatus === 2) {
    GLOBAL_VUE.emit('classExamShow', { status: 0, data: test });
  } else if (status === 1) {
    void fetchClassExamData((data) => GLOBAL_VUE.emit('classExamShow', { status: 1, data }));
  }
}

define('win-common:widget/components/class-exam/handleClassExam', () => ({
  setApiMethod,
  fetchClassExamData,
  handleClassExamInfo,
}));
