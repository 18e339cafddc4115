declare global {
  interface Window {
    /** Id of the window, in the top frame of its page. */
    ele_winId?: number;
    /** Names a frame that has no window id: its address when it began. */
    client_frame_key?: string;
  }
}

export const getWindowFrameKey = (): string => (window.client_frame_key ||= location.href);

/** How this frame names itself to the client. */
export const fromid = (): number | string => window.ele_winId || getWindowFrameKey();
