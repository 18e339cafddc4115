// The scripts that run in a container's page. Values enter a script only as JSON text, so they cannot change its code.
import { ContainerState, Hooks } from '@/enum/baseContainer';
import type { Params } from './types';

export const ENTRY_FILE = 'index.html';

export const hookScript = (hook: Hooks, params?: Params): string =>
  `__CONTAINER_SDK__.triggerHook('${hook}',${JSON.stringify(params)})`;

export const signalScript = (signals: readonly object[]): string => `receiveSignal(${JSON.stringify(signals)})`;

export const recoverScript = (signals: readonly object[]): string => `signalRecover(${JSON.stringify(signals)})`;

/** The state that a container reaches when its page has answered a hook. */
export const nextStateMap: ReadonlyMap<unknown, ContainerState> = new Map([
  [Hooks.LOAD, ContainerState.LOADED],
  [Hooks.BOOTSTRAP, ContainerState.ACTIVE],
  [Hooks.UPDATE, ContainerState.ACTIVE],
  [Hooks.RESUME, ContainerState.ACTIVE],
  [Hooks.RESET, ContainerState.ACTIVE],
  [Hooks.PAUSE, ContainerState.INACTIVE],
  [Hooks.DESTROY, ContainerState.DESTROYED],
]);

/** The default parameters of BOOTSTRAP. */
export const bootstrapCommonParams = {
  uid: 0,
  courseId: 0,
  lessonId: 0,
  groupId: 0,
  classId: 0,
  liveRoomId: 0,
  cuid: '',
  isRecovery: false,
  isHalfLive: false,
  isLowDevice: false,
  isPlayback: false,
  isInApp: false,
  isForeignCourse: false,
  userRole: '2',
  pathInfo: '',
  pathMode: '',
  policy: '',
  vc: 0,
  ovvc: 0,
  plqvc: 0,
} as const;
