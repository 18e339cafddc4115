// Vocabulary of the update bus between a running lecture and its room page.

export const IpcLectureUpdateChannel = {
  MAINTORENDER: 'MainUpdate2RoomRender',
  RENDERTOMAIN: 'RoomRenderUpdate2Main',
} as const;
export type IpcLectureUpdateChannel = (typeof IpcLectureUpdateChannel)[keyof typeof IpcLectureUpdateChannel];

export const ILectureUpdateEventName = {
  SIGNAL_RESOURCE_INTERCEPT: 'SIGNAL_RESOURCE_INTERCEPT',
  AI_RESOURCE_READY: 'AI_RESOURCE_READY',
  HANDLE_AI_RESOURCE: 'HANDLE_AI_RESOURCE',
  RETRY_TID_RESOURCE_INTERCEPT: 'RETRY_TID_RESOURCE_INTERCEPT',
  INIT_CONTAINER_SETUP: 'INIT_CONTAINER_SETUP',
  CONTAINER_CRASH: 'CONTAINER_CRASH',
  CONTAINER_TIMEOUT: 'CONTAINER_TIMEOUT',
} as const;
export type ILectureUpdateEventName = (typeof ILectureUpdateEventName)[keyof typeof ILectureUpdateEventName];

/** State of the package for which a signal waits. */
export const ISignalResourceInterceptStatus = {
  ING: 1,
  PASS: 2,
  FAIL: 3,
  ABORT: 4,
  NOFOUND: 5,
} as const;
export type ISignalResourceInterceptStatus =
  (typeof ISignalResourceInterceptStatus)[keyof typeof ISignalResourceInterceptStatus];

/** Reserved names. Nothing is sent on them. */
export const IpcLectureChannel = {
  UPDATE: 'LECTURE_UPDATE',
  UPDATE_RECALL: 'LECTURE_UPDATE_RECALL',
} as const;
export type IpcLectureChannel = (typeof IpcLectureChannel)[keyof typeof IpcLectureChannel];
