// Vocabulary of live signals between the router, the containers and the pages.

/** What a signal asks of a business container. */
export const ContainerSignalType = {
  Normal: 0,
  Update: 1,
  Reset: 2,
  Bootstrap: 3,
  Close: 4,
} as const;
export type ContainerSignalType = (typeof ContainerSignalType)[keyof typeof ContainerSignalType];

/** Names for log lines, by number. */
export const ContainerSignalTypeText = ['Normal', 'Update', 'Reset', 'Bootstrap', 'Close'] as const;

export const SignalVersion = {
  old: 0,
  new: 1,
} as const;
export type SignalVersion = (typeof SignalVersion)[keyof typeof SignalVersion];

export const SignalType = {
  normal: 1,
  snapshot: 2,
} as const;
export type SignalType = (typeof SignalType)[keyof typeof SignalType];

/** Where a signal came from. Field `smt` of signals. */
export const TrackSignalSourceType = {
  SHORT_REQUEST: 0,
  LONG_REQUEST: 1,
  MEDIA: 2,
  LOCAL_SIGNALS: 3,
} as const;
export type TrackSignalSourceType = (typeof TrackSignalSourceType)[keyof typeof TrackSignalSourceType];

/** Events between a room view and the player of recorded signals. */
export const SignalPlayerIpcEvent = {
  UPDATE: 'SignalPlayerUpdate',
  SEEK: 'SignalPlayerSeek',
  GET_DATA: 'SignalPlayerGetData',
  RETURN_DATA: 'SignalPlayerReturnData',
  SYNC_MEDIA_TIMESTAMP: 'syncMediaTimeStamp',
} as const;
export type SignalPlayerIpcEvent = (typeof SignalPlayerIpcEvent)[keyof typeof SignalPlayerIpcEvent];

/** Events between the views of an AI room and its signal player. */
export const AISignalPlayerIpcEvent = {
  UPDATE: 'AISignalPlayerUpdate',
  SEEK: 'AISignalPlayerSeek',
  AI_GET_SIGNALIST: 'AISignalPlayerGetSignalList',
  AI_GET_ROOM_CONTAINER: 'AISignalPlayerGetRoomContainer',
  AI_GET_MENU_LIST: 'AISignalPlayerGetMenuList',
  AI_GET_VIDEO_THUMBNAIL: 'AISignalPlayerGetVideoThumbnail',
  AI_PLAY_ACTION: 'AISignalPlayerPlayAction',
  RETURN_DATA: 'AISignalPlayerReturnData',
  AI_CONTAINER_ERROR_CB: 'AISignalPlayerContainerErrorCb',
} as const;
export type AISignalPlayerIpcEvent = (typeof AISignalPlayerIpcEvent)[keyof typeof AISignalPlayerIpcEvent];

/** Events with which pages register for signals and receive them. */
export const SignalManagerIpcEvent = {
  REGISTER_EVENT: 'registerEvent',
  UNREGISTER_EVENT: 'unregisterEvent',
  CALL_EVENT: 'signalCallEvent',
} as const;
export type SignalManagerIpcEvent = (typeof SignalManagerIpcEvent)[keyof typeof SignalManagerIpcEvent];
