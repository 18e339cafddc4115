/**
 * Kind of a download: a plain file in the common folder, or a lesson in a folder of its own. The client treats SANLIVE
 * and MIXROOM alike, and their names are historical: most mixed-room lessons come as 1. In the pages,
 * `lectureDownloadTask` chooses the number.
 */
export const LectureDownloadType = {
  NORMAL: 0,
  SANLIVE: 1,
  MIXROOM: 2,
} as const;
export type LectureDownloadType = (typeof LectureDownloadType)[keyof typeof LectureDownloadType];

/** Which engine downloads: the client's own or the native one. */
export const DownloadEngine = {
  NORMAL: 0,
  NATIVE: 1,
} as const;
export type DownloadEngine = (typeof DownloadEngine)[keyof typeof DownloadEngine];

/** What a lesson download reports to the queue. @offered */
export const IInnerDownloadStatus = {
  PROGRESS: 'progress',
  END: 'end',
  ERROR: 'error',
  START: 'start',
  STOP: 'stop',
  UICONFIG: 'uiConfig',
  THEMECONFIG: 'themeConfig',
} as const;
export type IInnerDownloadStatus = (typeof IInnerDownloadStatus)[keyof typeof IInnerDownloadStatus];

/** Messages between pages and the offline lesson downloads. */
export const IInnerDownloadChannel = {
  JSAPI_RECALL: 'return_call',
  JSAPI_MAIN_RENDER_STARTDOWNLOAD: 'startDownload',
  JSAPI_MAIN_RENDER_STOPDOWNLOAD: 'stopDownload',
  JSAPI_MAIN_RENDER_DOWNLOADNOTES: 'downloadNotes',
  JSAPI_SUB_DONE_RECALL: 'doneCallback',
  JSAPI_SUB_PROGRESS_RECALL: 'progressCallback',
  JSAPI_SUB_STOP_RECALL: 'stopCallback',
  JSAPI_SUB_NORMAL_RECALL: 'normalCallback',
} as const;
export type IInnerDownloadChannel = (typeof IInnerDownloadChannel)[keyof typeof IInnerDownloadChannel];

/** State of a lesson in the queue. */
export const ILectureDownloadListStatus = {
  ING: 1,
  PENDING: 2,
  STOP: 3,
  ERROR: 4,
  USERPAUSE: 5,
  FINISH: 6,
} as const;
export type ILectureDownloadListStatus = (typeof ILectureDownloadListStatus)[keyof typeof ILectureDownloadListStatus];

/** Result of a download. */
export const ILectureDownloadCodeNo = {
  SUCCESS: 200,
  UserPause: 201,
  ProgramError: 202,
  Failed: 203,
  DISKError: 204,
} as const;
export type ILectureDownloadCodeNo = (typeof ILectureDownloadCodeNo)[keyof typeof ILectureDownloadCodeNo];
