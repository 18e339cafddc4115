/** How the page objects of both generations reach what lies in the main process, besides requests and events. */
export const PageObjectChannel = {
  /** From a frame inside a page: it wants to hear what is for the whole page. */
  FRAME_LISTENS: 'pageObject/frameListens',
  /** From a frame of another host to its page: key of the call, action and parameters for the page's `h5PluginAction`. */
  PARENT_CALL: 'parent/call',
  /** Back to the frames: that key, and what the page has given to the callback. */
  PARENT_ANSWER: 'parent/answer',
  /** An operation of the window that shows the page, and its argument. */
  WINDOW: 'currentWindow',
  /** From then on the page is told when its window is shown and hidden. */
  WATCH_WINDOW: 'currentWindow/watch',
  /** To pages: "show" or "hide". */
  WINDOW_EVENT: 'currentWindow/event',
  /** Kind and address of a page whose process the crash reporter should watch. */
  CRASH_REPORT: 'crashReport',
} as const;

export const windowOperations = ['close', 'focus', 'center', 'setFullScreen', 'setResizable'] as const;
export type WindowOperation = (typeof windowOperations)[number];

export type WindowEvent = 'show' | 'hide';
