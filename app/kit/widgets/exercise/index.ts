/*
 * Registers the answer card components under the module names by which page scripts request them.
 * What `define` returns is exported for three of them, as a function that gives the component,
 * ready for `createApp`. The answer and result views are registered by name alone.
 */
import { define } from '../base/registry';
import AnswerView from './AnswerView.vue';
import ExerciseDialog from './ExerciseDialog.vue';
import InteractiveExercise from './InteractiveExercise.vue';
import LiveExercise from './LiveExercise.vue';
import ResultView from './ResultView.vue';

const PLAYER = 'win-client-player:widget/interactive-exercise';
const LIBRARY = 'win-common:widget/components/live-exercise';

export const interactiveExercise = define(`${PLAYER}/interactive-exercise`, () => InteractiveExercise);
export const exerciseDialog = define(`${PLAYER}/exercise-dialog/dialog`, () => ExerciseDialog);
export const liveExercise = define(`${LIBRARY}/live-exercise`, () => LiveExercise);
define(`${LIBRARY}/component/answer/answer`, () => AnswerView);
define(`${LIBRARY}/component/result/result`, () => ResultView);

/** A class page that asks for this module shows a sample answer card, as if its teacher had sent it. */
define(`${LIBRARY}/test`, () => {
  const card = {
    exerciseId: 1,
    examId: 1,
    tid: 1,
    answer: 'A',
    type: 0,
    options: ['A', 'B', 'C', 'D'],
    courseCredit: 2,
  };
  // On a page without `liveMsg` the sample is dropped silently.
  const { liveMsg } = window as { liveMsg?: (signal: object) => void };
  liveMsg?.({ sig_no: 31006, data: card });
});
