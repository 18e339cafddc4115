// A question. One signal starts its container, and another one closes it.
import '@kit/look.css';
import { createApp } from 'vue';
import { type Answered, type Question, Told } from '../wire';
import { resource, runContainer, tellRoom } from './container';
import QuestionCard from './QuestionCard.vue';

/** Source type of the packages that hold questions. */
const QUESTIONS = 130;

runContainer('velkContainer', {
  async BOOTSTRAP({ interactSourcePath, signoData: { data } }) {
    const folder = interactSourcePath.replaceAll('\\', '/').replace(/^\/?/, '/');
    const question = await resource<Question>(`${folder}${QUESTIONS}/${data.tid}/question.json`);
    const onAnswered = (answer: Answered): void => tellRoom(Told.answered, answer);
    createApp(QuestionCard, { question, onAnswered }).mount('#app');
  },
});
