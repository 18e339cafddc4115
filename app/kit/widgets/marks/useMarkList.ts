// The marks of the lesson, fetched anew each time the list is opened.
import { computed, reactive } from 'vue';
import { listOf } from '@/enum/answers';
import { getUrlParam } from '@kit/query';
import { useTimer } from '@kit/scope';
import { api } from '../base/api';
import { send as sendBeacon } from '../base/log';
import type { Mark } from './marks';

/** An empty list closes by itself. */
const EMPTY_MS = 5000;

export function useMarkList() {
  const [lessonId, courseId] = ['lessonId', 'courseId'].map(getUrlParam);
  const state = reactive({
    marks: [] as Mark[],
    isShown: false,
    /** The index of the mark that the pupil is asked whether to delete, or -1. */
    activeSign: -1,
  });
  const closing = useTimer();
  const tell = (name: string): void => sendBeacon({ name, type: 'click', lessonId });

  function close(): void {
    state.isShown = false;
    state.activeSign = -1;
  }

  function closeWhenEmpty(): void {
    if (state.marks.length === 0) closing.start(close, EMPTY_MS);
  }

  async function open(): Promise<void> {
    tell('TOVREL_REPLAY_MARK_LIST_CLICKED');
    const params = { courseId, lessonId };
    const asked = api<{ signlist?: Mark[] }>({ method: 'post', url: 'videoSignLesson', params });
    const answer = await asked.catch(() => undefined);
    if (answer?.data.errNo !== 0) return;
    closing.stop();
    Object.assign(state, { marks: listOf(answer.data.data?.signlist), isShown: true, activeSign: -1 });
    closeWhenEmpty();
  }

  async function remove(mark: Mark): Promise<void> {
    const params = { lessonId, deleteSign: JSON.stringify([mark.signtime]) };
    const answer = await api({ method: 'post', url: 'deleteVideoSign', params }).catch(() => undefined);
    if (!answer) return;
    tell('TOVREL_REPLAY_MARK_LIST_DELETE_CLICKED');
    if (answer.data.errNo !== 0) return;
    state.marks = state.marks.filter((other) => other !== mark);
    state.activeSign = -1;
    closeWhenEmpty();
  }

  return {
    ...{ state, open, close, remove },
    isEmpty: computed(() => state.marks.length === 0),
    /** Reports that the pupil wants to see the place again. */
    tellReplay: () => tell('TOVREL_REPLAY_MARK_TO_REPLAY_CLICKED'),
    /** Opens or closes the question whether to delete this mark. */
    ask: (index: number): void => void (state.activeSign = state.activeSign === index ? -1 : index),
    /** Called for a click beside the marks. */
    dismiss: (): void => {
      state.activeSign = -1;
      if (state.marks.length === 0) close();
    },
  };
}
