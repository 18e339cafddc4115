/** Beginning of every key of the lesson's data in the persistent store. */
export const COMMONDATA_CACHE_PREFIX = 'LocalCommonData_';

/** Settings of the long connection if a lesson has none of its own. */
export const LCS_WEBSOCKET = {
  protoVersion: 1,
  product: 'tovrel',
  lcsVersion: 7,
  extra: { role: 2, courseid: 0, lessonid: 0, scs_version: 2, courseType: 2, liveRoomId: 0 },
} as const;

/** The values of entries that have never been written. */
export const defaultValue: Readonly<Record<string, unknown>> = {
  courseId: 0,
  lessonId: 0,
  lessonName: '',
  liveRoomId: 0,
  streamRoomId: 0,
  scsData: LCS_WEBSOCKET,
  token: '',
  scissorInfo: '',
  signalrestore: {},
  styleConf: '',
  ROOMINFO_DATA: [],
  userList: [],
  baseData: {},
  canKickOut: true,
  canFullscreen: true,
};

/** Entries that are not in `commonDataTable`. */
export const COMMON_BIZ_KEY = {
  /** Holds the key under which the pages keep the ids of handled signals. */
  OPERATED_SIGNAL_CACHE_KEY: 'OPERATED_SIGNAL_CACHE_KEY',
} as const;
