// What the widgets of a page tell one another. Listeners are called at once, in the order in which they subscribed.
import mitt, { type Handler } from 'mitt';
import { onScopeDispose } from 'vue';
import type { MarkRequest } from '../marks/useAddMark';
import type { ExamProps } from '../exam/records';

/** An answer card's place in the lesson, in seconds. */
export interface CardTime {
  startTime: number;
  /** Drawn red on the progress bar. */
  red?: boolean;
}

export type PageEvents = {
  /** The playing position, in seconds. */
  update_chat_record: number;
  /** The room that plays now has no chat. */
  clear_chat_record: void;
  /** The start time of the card whose mark on the progress bar is under the pointer. */
  send_exam_info: number;
  /** The cards of the lesson are known. */
  get_exam_list: CardTime[];
  /** The pupil has seen the result of an answer card. */
  liveExerciseHide: void;
  /** The chat beside a live lesson has been folded or unfolded. */
  fold_chat: void;
  /** Sets a mark. In class, the selector names the element that its picture shows. */
  showSign: MarkRequest;
  /** A class test is to be shown: its start, its questions or its result. */
  classExamShow: ExamProps;
  /** The teacher collects the papers. */
  classExamSubmit: void;
  /** A lesson has been downloaded. */
  'file:download:end': void;
  /** Shows or hides the list of marks. */
  getVideoSignList: boolean;
  'click-eye-protect': { iconDom: Element };
  /** Asks for a newer client; with true it is installed at once. */
  checkUpdate: boolean;
  /** There is no newer client, or the pupil has put it off. */
  'check-update-end': void;
};

export const GLOBAL_VUE = mitt<PageEvents>();

/** Listens for as long as the component lives. */
export function useBus<Name extends keyof PageEvents>(name: Name, listener: Handler<PageEvents[Name]>): void {
  GLOBAL_VUE.on(name, listener);
  onScopeDispose(() => GLOBAL_VUE.off(name, listener));
}
