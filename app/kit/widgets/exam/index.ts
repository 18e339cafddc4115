import { define } from '../base/registry';
import AfterExam from './AfterExam.vue';
import BeforeExam from './BeforeExam.vue';
import ClassExam from './ClassExam.vue';
import InExam from './InExam.vue';

const LIBRARY = 'win-common:widget/components/class-exam';

export const classExam = define(`${LIBRARY}/class-exam`, () => ClassExam);
define(`${LIBRARY}/before-exam/before-exam`, () => BeforeExam);
define(`${LIBRARY}/in-exam/in-exam`, () => InExam);
define(`${LIBRARY}/after-exam/after-exam`, () => AfterExam);

/** A class page that asks for this module shows a sample test, as if its teacher had opened it. */
define(`${LIBRARY}/test`, () => {
  const test = { examId: 1, text: '随堂测', startTime: Math.floor(Date.now() / 1000), exerciseNum: 11 };
  const { liveMsg } = window as { liveMsg?: (signal: object) => void };
  liveMsg?.({ sig_no: 31025, data: test });
});
