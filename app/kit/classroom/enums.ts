// The vocabulary of the school's class pages.
import { mirrored } from './mirrored';

export { TeacherType } from '@/enum/roomType';
export const Definition = { HD: 'high', SD: 'standard', FHD: 'ultra', AUTO: 'auto' } as const;
/**
 * The type shares its name with the constant and is the union of its values, so a parameter of
 * this type takes high or auto and not the keys HD or AUTO.
 */
export type Definition = (typeof Definition)[keyof typeof Definition];
/**
 * Subscribe with the value, not the key: onError stands for roomEvent_onError, while the other
 * keys equal their values.
 */
export const PlayerEvent = {
  initSdkCb: 'initSdkCb',
  subscribeStreamCb: 'subscribeStreamCb',
  onError: 'roomEvent_onError',
  onRoomStateChange: 'onRoomStateChange',
  onVideoDataStatus: 'onVideoDataStatus',
  onPlayStateChange: 'onPlayStateChange',
} as const;
/**
 * The numbers follow neither the order here nor the nesting on the page. defaultUiConfig puts them
 * into its tree, where side carries the description func.
 */
export const ViewId = {
  room: 10001,
  center: 10009,
  course: 10002,
  team: 10005,
  student: 11000,
  side: 10003,
  myAvatar: 10004,
  teacherAvatar: 10007,
  assistTeacherChat: 10008,
  chat: 10017,
  header: 10010,
  main: 10011,
  teamName: 10015,
  groupName: 10019,
  chatContent: 10020,
  chatInput: 10021,
  chatContentTea: 10024,
  groupEnergy: 10022,
} as const;
export const CoursewareRatio = mirrored('16:9', '4:3');
/**
 * These codes start at 1, so a status that has been set is truthy, unlike several of the sets
 * further down that start at 0.
 */
export const LoadingAreaStatus = { ING: 1, PASS: 2, FAIL: 3, ABORT: 4, NOTFOUND: 5 } as const;
export const MixRoomType = { LIVE: 1, LBP: 2, REPLAY: 3, AI: 4 } as const;

// @offered: all that follows.

export { Hooks as ContainerHook } from '@/enum/baseContainer';
/**
 * HOST is 0 and therefore falsy. Compare with the constant, because a plain truth test would treat
 * a host like a missing role.
 */
export const StreamRole = { HOST: 0, AUDIENCE: 1, MONITOR: 2 } as const;
export const StreamMode = { RTC: 0, RTC_LIVE: 1, RTC_RTMP: 2, RTMP: 3 } as const;
/**
 * Holds the key names of Definition rather than its values: Definition[DefinitionKey.HD] gives
 * high.
 */
export const DefinitionKey = { HD: 'HD', SD: 'SD', FHD: 'FHD', AUTO: 'AUTO' } as const;
export const StreamRoomKind = { LIVE: 0, MEETING: 1 } as const;
/**
 * Success is the falsy value, so a bare truth test on a result is true for a failure.
 * ContainerResult at the end is numbered the same way.
 */
export const CallResult = { success: 0, fail: 1 } as const;
export const MediaKind = { VIDEO: 'video', AUDIO: 'audio' } as const;
export const PlayerOperation = mirrored(
  'subscribeStream',
  'unSubscribeStream',
  'mutePullAudio',
  'mutePullVideo',
  'getRemoteStreamStatistics',
  'destroy',
  'switchDefinition',
);
/**
 * The numbers are not the order of progress. PENDING is 3 and lies above SUCCESS and FAIL, so a
 * comparison by size cannot tell whether the start has finished.
 */
export const InitState = { INIT: 0, SUCCESS: 1, FAIL: 2, PENDING: 3 } as const;
export const NetworkState = { WEAKLY_NETWORK: 0, RE_ALIVE: 1, DISCONNECT: 2 } as const;
/**
 * The codes run from 0 to 12 without a gap, and NONE_ERROR is the falsy one.
 */
export const MicError = {
  NONE_ERROR: 0,
  WIN_MIC_OPEN_DEFAULT: 1,
  MIC_OP_ERROR: 2,
  SPK_OP_ERROR: 3,
  WIN_MIC_ENABLE: 4,
  WIN_SPK_ENABLE: 5,
  WIN_NO_MIC: 6,
  WIN_NO_SPK: 7,
  WIN_MIC_DISABLE: 8,
  WIN_SPK_DISABLE: 9,
  WIN_MIC_NO_VOL: 10,
  WIN_MIC_RESUME_VOL: 11,
  WIN_MIC_NO_VOL_CALLBACK: 12,
} as const;
/**
 * A test such as step < EnterStep.main covers 0 to 5 and leaves out init and diskcheck, which are
 * numbered 7 and 8.
 */
export const EnterStep = {
  enter: 0,
  signIn: 1,
  group: 2,
  checkDevice: 3,
  checkSysError: 4,
  download: 5,
  main: 6,
  init: 7,
  diskcheck: 8,
} as const;
export const HeaderOperation = {
  screenshot: 0,
  switchDefinition: 1,
  eyeprotect: 2,
  fullscreen: 3,
  help: 4,
  close: 5,
  powerMode: 6,
  hotChart: 7,
  chat: 8,
} as const;
/**
 * Keys with a hyphen need brackets: ViewName['my-video'] is myVideo. Some values, such as
 * teamName, are also keys of ViewId and others, such as myVideo, are not, so a lookup from one to
 * the other can give undefined.
 */
export const ViewName = {
  'my-video': 'myVideo',
  'team-name': 'teamName',
  'group-energy': 'groupEnergy',
  'chat-room': 'chatRoom',
  'teacher-chat': 'teacherChat',
  commonUi: 'commonUi',
  'team-student': 'teamStudent',
  'group-name': 'groupName',
  'chat-content': 'chatContent',
  'chat-input': 'chatInput',
  'chat-content-tea': 'chatContentTea',
} as const;
/**
 * Differs from the exported TeacherType just in the case of its first letter, so an import has to
 * pick the right one. Its keys are lower case, with stand as 1 and sit as 2.
 */
export const teacherType = { stand: 1, sit: 2 } as const;
/**
 * The keys are the same ratio texts that CoursewareRatio is built from, so a ratio can be used
 * directly as the index: 4:3 gives 2.
 */
export const CoursewareRatioCode = { '16:9': 1, '4:3': 2 } as const;
export const ContainerKind = { IFRAME: 0, BV: 1 } as const;
/**
 * createError is greater than created, so testing for at least created would let a failed
 * container through.
 */
export const ContainerCreateState = { beforeCreate: 0, created: 1, createError: 2, destroy: 3 } as const;
export const LectureAction = mirrored(
  'lectureBootstrap',
  'lectureStart',
  'lectureClose',
  'lectureSwitch',
  'lectureRestart',
  'lectureUpdate',
  'lectureRenderUpdate',
);
export const LectureUpdateEvent = mirrored(
  'SIGNAL_RESOURCE_INTERCEPT',
  'IDLE_DOWNLOAD_FINISH',
  'INIT_CONTAINER_SETUP',
  'CONTAINER_TIMEOUT',
  'CONTAINER_CRASH',
  'RETRY_TID_RESOURCE_INTERCEPT',
);
export const ContainerSide = { BACK: 0, FRONT: 1 } as const;
export const ContainerResult = { SUCCESS: 0, ERROR: 1 } as const;
