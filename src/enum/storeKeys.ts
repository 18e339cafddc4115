// Keys of the stores. Other files build further keys, each group of them with a prefix of its own.

/** Keys of the in-memory store. */
export const MemoryKey = {
  APP_INFO: 'APP_INFO',
  KRV_SYS_INFO: 'KRV_SYS_INFO',
  AppStarTime: 'AppStarTime',
  AppReadyTime: 'AppReadyTime',
  Time_LaunchShow: 'Time_LaunchShow',
  Time_MainShow: 'Time_MainShow',
  crcl: 'crcl',
  pingCdnPktLoss: 'pingCdnPktLoss',
  pingCdnAvgTime: 'pingCdnAvgTime',
  pingHostPktLoss: 'pingHostPktLoss',
  pingHostAvgTime: 'pingHostAvgTime',
  ApmSwitchMatchData: 'ApmSwitchMatchData',
  apmEe: 'apmEe',
  PCStage: 'pcStage',
  ROOM_SOURCE_LIST: 'ROOM_SOURCE_LIST',
  ROOM_SOURCE_PATH: 'ROOM_SOURCE_PATH',
  MediaSyncTime: 'media_time',
  ServerDiffTime: 'ServerDiffTime',
  ntpDiffTime: 'ntpDiffTime',
  UID: 'uid',
  Tel: 'tel',
  MediaSDKServer: 'MediaSDKServer',
  AppConfig: 'AppConfig',
  AIModelPath: 'AIModelPath',
  roomType: 'roomType',
  lessonId: 'lessonId',
  courseId: 'courseId',
  cookie: 'cookie',
  isOnline: 'isOnline',
  BeforeClassBwUrl: 'BeforeClassBwUrl',
  BeforeClassBwId: 'BeforeClassBwId',
  isOpenAppUpgrade: 'isOpenAppUpgrade',
  isOpenUpDateWindow: 'isOpenUpDateWindow',
  AppUpgradeJump: 'AppUpgradeJump',
  SwitchLcsProtocol: 'SwitchLcsProtocol',
  isExitClassRoom: 'isExitClassRoom',
  preventSleepId: 'preventSleepId',
} as const;
export type MemoryKey = (typeof MemoryKey)[keyof typeof MemoryKey];

/** Keys of the persistent store. `LCS_CONNECT_ID_PREFIX` is only the beginning of a key. */
export const LocalDataKey = {
  ENTER_ROOM_CONFIG: 'ENTER_ROOM_CONFIG',
  ENTER_ROOM_PAGE_FLOW: 'ENTER_ROOM_PAGE_FLOW',
  LOG_PATH: 'logsPath',
  IS_MAX: 'isMax',
  IS_ONLINE: 'IS_ONLINE',
  ROOM_URL_CONFIG: 'roomUrlConfig',
  FE_CONTAINER_CONFIG: 'feContainerConfig',
  APP_INFO: 'appInfo',
  THEME_CONFIG: 'PC_THEME_CONFIG',
  APP_PATHS: 'APP_PATHS',
  LCS_CONNECT_ID_PREFIX: 'liveMsgWin_tovrel_',
  LOW_DEVICE: 'lowDevice',
  OFFLINE_CACHE_DATA: 'OFFLINE_CACHE_DATA',
  OFFLINE_TRANSFER_DONE: 'OFFLINE_TRANSFER',
  SHARED_DATA: 'SHARED_DATA_CACHE',
  GRAY_CONFIG: 'GRAY_CONFIG',
  EXIT_CLASS_ROOM: 'EXIT_CLASS_ROOM',
  STARTS_AGAIN: 'STARTS_AGAIN',
  PLACES_IN_LESSONS: 'PLACES_IN_LESSONS',
  HAS_SIGNED_OUT: 'HAS_SIGNED_OUT',
  OWN_ROOT: 'OWN_ROOT',
} as const;
export type LocalDataKey = (typeof LocalDataKey)[keyof typeof LocalDataKey];

/**
 * The key of the persistent store for what only a lesson's player needs. Home applications keep it there until the client
 * has a record of the lesson.
 */
export const waitingLesson = (uid: unknown, id: unknown): string => `waiting_lesson_${String(uid)}_${String(id)}`;

/**
 * Entries of the home window's page storage that the client also keeps itself, under the same names. The browser may
 * write page storage minutes late, and the online and the offline home page cannot read each other's.
 */
export const KeptEntry = {
  /** Lessons that wait for their download, by user id. */
  waiting: 'download_loading_list',
  /** Downloads that the pupil has paused, by user id. */
  paused: 'download_paused_list',
  /** How far lessons have been watched, by lesson and room. */
  watched: 'vod_player_record_list',
  /** The room in which each lesson was left. */
  lastRooms: 'last_live_room_id_list',
} as const;
export const keptEntries: readonly string[] = Object.values(KeptEntry);
/** The entries among them that do not name the pupil. They change with the pupil. */
export const ofPresentPupil: readonly string[] = [KeptEntry.watched, KeptEntry.lastRooms];
