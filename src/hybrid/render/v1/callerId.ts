declare global {
  interface Window {
    /** The window's id. Only the top frame of a page has it. */
    ele_winId?: number;
    /** Names a frame that has no window id. It is the frame's address when the frame was loaded. */
    client_frame_key?: string;
  }
}

export const getWindowFrameKey = (): string => (window.client_frame_key ||= location.href);

/** The name by which the client knows this frame. */
export const fromid = (): number | string => window.ele_winId || getWindowFrameKey();
