// The questions of a recorded lesson. Each shows on a card during the part of the video in which it was open in class.
import { computed, ref, shallowRef } from 'vue';
import { isNil } from 'lodash-es';
import { listOf } from '@/enum/answers';
import { api } from '../base/api';
import type { CardTime } from '../base/bus';

/** As the school sends it. Lists of labels are separated by commas. */
interface Question {
  startTime: number;
  endTime: number;
  options?: string | null;
  answer?: string | null;
  courseCredit: number;
  errorRed: boolean;
  type: number;
}

/** What an answer card is made of. */
export interface CardRecord {
  options: string[];
  /** The right labels, with or without commas between them. */
  answer: string;
  /** The number of coins for a right answer. */
  courseCredit?: number;
  /** 0 if only one option can be chosen, otherwise several can. */
  type: number;
  /** These are set only in class. */
  exerciseId?: string | number;
  examId?: string | number;
  tid?: string | number;
}

/** Times are in seconds of the video; at `endTime` the card disappears. */
export type LessonCard = CardRecord & CardTime & { endTime: number };

export const runTogether = (labels: string): string => labels.replaceAll(',', '');

export function cardsOf(questions: readonly Question[]): LessonCard[] {
  return questions
    .filter(({ startTime, endTime }) => endTime > startTime && startTime >= 0)
    .filter(({ options, answer }) => !isNil(options) && !isNil(answer))
    .map(({ options, answer, errorRed, courseCredit, startTime, endTime, type }) => ({
      ...{ options: String(options).split(','), answer: runTogether(String(answer)), red: errorRed },
      ...{ courseCredit, startTime, endTime, type },
    }));
}

/** Returns an empty list if the school does not answer. */
export async function loadCards(lesson: { lessonId: string | null; courseId: string | null }): Promise<LessonCard[]> {
  const answer = await api<{ exerciseList?: Question[] }>({
    method: 'post',
    url: 'exerciseList',
    params: lesson,
  }).catch(() => undefined);
  return answer?.data.errNo === 0 ? cardsOf(listOf(answer.data.data?.exerciseList)) : [];
}

/** Which card is on screen. A closed card comes back empty when the video reaches its part again. */
export function useCards() {
  const list = shallowRef<LessonCard[]>([]);
  const activeIndex = ref(-1);
  const isClosed = ref(false);
  const card = computed(() => (isClosed.value ? undefined : list.value[activeIndex.value]));

  function playAt(second: number): void {
    const index = list.value.findIndex(({ startTime, endTime }) => startTime <= second && second < endTime);
    if (index === activeIndex.value) return;
    activeIndex.value = index;
    isClosed.value = false;
  }
  const close = (): void => void (isClosed.value = true);

  return { list, activeIndex, card, playAt, close };
}
