import { join } from 'node:path';
import { STATIC_PATH } from './paths';
import { runtimeConfig } from './runtimeConfig';

export { runtimeConfig as appConfig };

/** Returns the path of a file in the static folder, or "" if the runtime file names none. */
const staticFile = (path: string | undefined): string => (path ? join(STATIC_PATH, path) : '');

/** The built-in pages, and the icon and title of every window. */
export const APP_CONFIG = {
  pageLaunch: staticFile(runtimeConfig.appLaunchUrl),
  switchTest: staticFile('/switchTest/index.html'),
  pageError: staticFile(runtimeConfig.winError),
  pageOffline: staticFile(runtimeConfig.appOfflineMainHome),
  /** The pages that open this player name its path themselves. @offered */
  pageOfflineMix: staticFile(runtimeConfig.offlineRoom),
  pageCheckNetWork: staticFile('/checkNetWork/index.html'),
  windowIcon: staticFile(runtimeConfig.icon),
  windowTitle: runtimeConfig.appTitle,
  launchWindowSize: runtimeConfig.launchWindowSize,
};

/** Stages of a class. A change emits an event whose name is "PC_STAGE_" and the value. */
export const PC_STAGE_ENUM = {
  LAUNCH_PAGE: 'LAUNCH_PAGE',
  BEFORE_CLASS: 'BEFORE_CLASS',
  ENTER: 'enter',
  INIT: 'INIT',
  ENTER_ROOM_ING: 'ENTER_ROOM_ING',
  ENTER_ROOM_LOADED: 'ENTER_ROOM_LOADED',
  ENTER_ROOM_READY: 'ENTER_ROOM_READY',
  AFTER_CLASS: 'AFTER_CLASS_LIVE',
  BEFORE_CLASS_LIVE: 'BEFORE_CLASS_LIVE',
  SAN_LIVE_GO2_LIVE: 'SAN_LIVE_GO2_LIVE',
  SWITCH_ROOM: 'SWITCH_ROOM',
  CLASS_ROOM: 'CLASS_ROOM',
  EXIT_ROOM: 'EXIT_ROOM',
} as const;
export type PC_STAGE_ENUM = (typeof PC_STAGE_ENUM)[keyof typeof PC_STAGE_ENUM];

/** Key of the step in which a room is entered. @offered */
export const GO_CLASSROOM_URL_KEY = PC_STAGE_ENUM.ENTER;

// Events on `eventHub`

/** Between the long connection and the signal router. The client emits only `LCS_ON_MESSAGE`. @offered: the others. */
export const LCS_EVENT = {
  LCS_INIT: 'LCS_INIT',
  LCS_ON_MESSAGE: 'LCS_ON_MESSAGE',
  LCS_HAS_CONNECTED: 'LCS_HAS_CONNECTED',
  LCS_HAS_CLOSED: 'LCS_HAS_CLOSED',
  LCS_ON_ERROR: 'LCS_ON_ERROR',
  LCS_SET_CLOSE: 'LCS_SET_CLOSE',
  SEND_MSG: 'SEND_MSG',
} as const;
export type LCS_EVENT = (typeof LCS_EVENT)[keyof typeof LCS_EVENT];

/** From the signal router to those who use signals. The client emits only `SP_ON_MESSAGE`. @offered: the others. */
export const SP_EVENT = {
  SP_INIT: 'SP_INIT',
  SP_ON_MESSAGE: 'SP_ON_MESSAGE',
  SP_ON_FINISHED: 'SP_ON_FINISHED',
  SP_DEV_SEND: 'SP_DEV_SEND',
} as const;
export type SP_EVENT = (typeof SP_EVENT)[keyof typeof SP_EVENT];

/** The pupil ends the client in the home page. `IAppGlobalEventEnum.APP_QUIT` comes at every end. */
export const APP_GLOBAL_EVENTS = { APP_QUIT: 'APP_QUIT' } as const;
export type APP_GLOBAL_EVENTS = (typeof APP_GLOBAL_EVENTS)[keyof typeof APP_GLOBAL_EVENTS];

/** Between the offline lesson queue and its downloads. The client emits only `OFF_JOB_RESPONSE`. @offered: the others. */
export const OFFLINE_EVENT = {
  OFF_JOB_RESPONSE: 'OFF_JOB_RESPONSE',
  OFF_NEED_STOP: 'OFF_NEED_STOP',
  OFF_RESTART: 'OFF_RESTART',
} as const;
export type OFFLINE_EVENT = (typeof OFFLINE_EVENT)[keyof typeof OFFLINE_EVENT];

/** Where signals come from. */
export const SOCKET_CHANNEL = { NORMAL: 'NORMAL', NOTE: 'NOTE', LOCAL: 'LOCAL' } as const;
export type SOCKET_CHANNEL = (typeof SOCKET_CHANNEL)[keyof typeof SOCKET_CHANNEL];

export const MARK_POINT_TYPE_ENUM = { LCS: 'LCS', APM: 'ElectronAPM' } as const;
export type MARK_POINT_TYPE_ENUM = (typeof MARK_POINT_TYPE_ENUM)[keyof typeof MARK_POINT_TYPE_ENUM];

/** Names of the remote switches. */
export const GRAY_SWITCH_KEYS = {
  ENABLE_NSOCK: 'ENABLE_NSOCK',
  PLQAPMSWITCHELE: 'plqApmSwitchEle',
  MEDIASDK_WEBRTCAUDIO: 'useWebrtcAudio',
  KRTC_NEWPLAYER: 'WinStuKrtc2NewPlayer',
  WinStuKrtc2NewPlayerEnableCache: 'WinStuKrtc2NewPlayerEnableCache',
  UPLOADLOG_CONFIG: 'UPLOADLOG_CONFIG',
  ENABLE_AI: 'ENABLE_AI',
  ZUZEVOZ_OPTIMIZE: 'ZUZEVOZ_OPTIMIZE',
  PC_OFFLINE_RESOURCES: 'PC_OFFLINE_RESOURCES',
  PC_TALVIK_MODULES: 'PC_TALVIK_MODULES',
  PC_GLOBAL_CONFIG: 'PC_GLOBAL_CONFIG',
  BWBV_PERFORMANCE: 'BWBV_PERFORMANCE',
} as const;
export type GRAY_SWITCH_KEYS = (typeof GRAY_SWITCH_KEYS)[keyof typeof GRAY_SWITCH_KEYS];

export const RoomType = {
  MIX_ROOM: 121,
  MIX_ROOM_LIVE: 120,
  MIX_ROOM_OFFLINE: 122,
  SAN_LIVE: 123,
  SAN_OFFLINE: 124,
  LBP: 11,
  AI: 12,
} as const;
export type RoomType = (typeof RoomType)[keyof typeof RoomType];
