/** Sends the page an answer under a name that it has given. */
export type Answer = (callback: string, parameters: object) => void;

/** Pages take every other positive result for a failure too. */
export const DownloadResult = { DONE: 0, FAILED: 1, PAUSED: 200, DISK_FULL: 209 } as const;

export const DownloadKind = { FILE: 0, LESSON: 1, ROOMS: 2 } as const;

/** What a page sends along with `startDownload`; a lesson has its own fields besides. */
export interface DownloadStart {
  type: unknown;
  id: string | number;
  url?: string;
  /** Of one file: where it goes. */
  path?: string;
  /** Of one file: its digest. */
  md5?: string;
  onProgressCallback: string;
  onFinishedCallback: string;
  [more: string]: unknown;
}
