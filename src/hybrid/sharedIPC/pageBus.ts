/** Events between the pages of the first generation and the main process. */
export const PAGE_BUS = 'KCEFEmit';

export interface EmitOptions {
  targetType?: 'browserWindow' | 'browserView' | 'mainProcess';
  /** "parent", "mainProcess" or the name of a view. */
  targetName?: string;
  targetId?: number;
  [more: string]: unknown;
}

export interface EmitMessage {
  eventName: string;
  data: unknown;
  /** With the sender's container, which the page's end of the bus fills in. */
  options: EmitOptions & { _sourceID: number; _sourceContainer: string };
}
