// Sends the pupil's answers to the school: when the pupil submits or leaves, and when the teacher collects the papers.
import { onScopeDispose, ref, watch } from 'vue';
import { useBus } from '../base/bus';
import { byCallback, type HostApi, Refused } from '../base/hostApi';
import { send } from '../base/log';
import { hide as hideToast, show as showToast } from '../toast/toast';
import { answerRecords, type Entry } from './entries';
import { examPage, ofTest } from './host';
import type { Paper, TestResult } from './records';

export const Submission = { idle: -1, failed: 0, collecting: 1 } as const;

const AGAIN_AFTER_MS = 5000;

interface Parts {
  /** Papers are collected only in class. */
  isInClass: boolean;
  api: HostApi;
  paper: Paper;
  entries: readonly Entry[];
  begin: () => void;
  done: (result: TestResult) => void;
  /** Runs if the teacher has collected the papers but the answers could not be sent. */
  lost: () => void;
}

export function useSubmission({ isInClass, api, paper, entries, begin, done, lost }: Parts) {
  const status = ref<-1 | 0 | 1>(Submission.idle);
  const opened = Date.now() / 1000;
  const spentBefore = Number(paper.userOperation?.longTime) || 0;
  const examId = paper.subjectInfomation?.examid;
  let isOver = false;
  let again: number | undefined;
  onScopeDispose(() => {
    isOver = true;
    clearTimeout(again);
  });

  const answers = (): string =>
    JSON.stringify({
      longTime: Math.round(spentBefore + Date.now() / 1000 - opened),
      examlist: answerRecords(entries),
    });

  async function submit(): Promise<void> {
    send({ name: 'CLASSROOM_TEST_ENTRY_RESULT', ...ofTest() });
    if (status.value !== Submission.collecting) {
      begin();
      status.value = Submission.idle;
    }
    const { lessonId, courseId } = examPage;
    try {
      const fields = { lessonId, courseId, examId, answerInfo: answers(), type: 1 };
      const result = await byCallback<TestResult>(api, 'submitTestPaper', fields, 'post');
      if (!isOver) done(result);
    } catch (reason) {
      console.warn('The test was not submitted', reason);
      if (isOver) return;
      if (status.value !== Submission.collecting) status.value = Submission.failed;
      else {
        hideToast();
        lost();
      }
    }
  }

  watch(status, (now) => {
    if (now !== Submission.collecting) return hideToast();
    showToast({ content: '老师收卷中', container: document.querySelector('.video-box'), duration: 6000 });
  });
  onScopeDispose(() => status.value === Submission.collecting && hideToast());

  function collect(): void {
    examPage.LESSON_STATUS_DATA.examInfo.status = 2;
    status.value = Submission.collecting;
    void submit();
  }
  if (isInClass) useBus('classExamSubmit', collect);

  /** The pupil was promised that the answers are kept, so they are sent again until the school answers. */
  async function keep(isRepeated = false): Promise<void> {
    clearTimeout(again);
    try {
      const fields = { examId, lessonId: examPage.lessonId, synData: answers() };
      await byCallback(api, 'syncClassExam', fields, 'post').catch((reason: unknown) => {
        // An empty answer does not count as a refusal.
        if (!(reason instanceof Refused && !reason.answer)) throw reason;
      });
      if (isRepeated) showToast({ content: '作答已保存' });
    } catch (reason) {
      if (isOver || status.value === Submission.collecting) return;
      // There is no use in repeating: the school would refuse again.
      if (reason instanceof Refused) return showToast({ content: '作答没有保存成功，请打开试卷提交' });
      if (!isRepeated) showToast({ content: '网络不佳，作答还没有保存，正在重试' });
      again = window.setTimeout(() => void keep(true), AGAIN_AFTER_MS);
    }
  }

  return { status, submit, keep };
}
