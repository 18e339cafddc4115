/** What a page's message tells of its sender. */
export interface ExtraInformation {
  sourceContainer?: string;
  sourceID?: unknown;
}

/** The main process's end of the bus between it and the home page. */
export interface PageBus {
  /** Every message of a page to the main process, in order. */
  onMainMessage(callback: (eventName: string, data: unknown, extInfo: ExtraInformation) => unknown): void;
  /** To the page of the home window; dropped when the window is gone. */
  send2RenderProcess(eventName: string, data: unknown, extInfo: object): void;
}
