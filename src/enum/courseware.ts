export const DownloadEventType = {
  startDownload: 'startDownload',
  download: 'download',
  downloadError: 'downloadError',
  unzipError: 'unzipError',
  finish: 'finish',
  finishOne: 'finishOne',
} as const;
export type DownloadEventType = (typeof DownloadEventType)[keyof typeof DownloadEventType];

export const DownloadStatus = {
  resolved: 'resolved',
  pending: 'pending',
  reject: 'reject',
} as const;
export type DownloadStatus = (typeof DownloadStatus)[keyof typeof DownloadStatus];

/** Share of a lesson's resources that came from the cache. */
export const Cache = {
  noCache: 0,
  someCache: 1,
  allCache: 2,
} as const;
export type Cache = (typeof Cache)[keyof typeof Cache];
