// What the widgets of a page tell one another. Listeners are called at once, in the order in which they subscribed.
import mitt from 'mitt';

/** An answer card's place in the lesson, in seconds. */
export interface CardTime {
  startTime: number;
  /** Drawn red on the progress bar. */
  red?: boolean;
}

export type PageEvents = {
  /** The playing position, in seconds. */
  update_chat_record: number;
  /** The pointer is over a card's mark on the progress bar: its start time. */
  send_exam_info: number;
  /** The cards of the lesson are known. */
  get_exam_list: CardTime[];
  /** Shows or hides the list of marks. */
  getVideoSignList: boolean;
  'click-eye-protect': { iconDom: Element };
  /** Asks for a newer client; with true it is installed at once. */
  checkUpdate: boolean;
};

export const GLOBAL_VUE = mitt<PageEvents>();
