// Business containers that run in views of the room window.

export const ContainerSourceType = {
  COURSEWARE: 101,
  COCOS_RUNTIME: 102,
  COCOS_WEBVIEW: 103,
  DRAWPAD: 104,
  INTERACTION: 105,
  SHULTGRID: 106,
  WALL: 107,
} as const;
export type ContainerSourceType = (typeof ContainerSourceType)[keyof typeof ContainerSourceType];

/** The client triggers these hooks in a container's page, which answers each of them. */
export const Hooks = {
  LOAD: 'LOAD',
  BOOTSTRAP: 'BOOTSTRAP',
  UPDATE: 'UPDATE',
  DESTROY: 'DESTROY',
  PAUSE: 'PAUSE',
  RESUME: 'RESUME',
  RESET: 'RESET',
} as const;
export type Hooks = (typeof Hooks)[keyof typeof Hooks];

export const ContainerType = {
  WEBVIEW: 1,
  COCOS_RUNTIME: 2,
} as const;
export type ContainerType = (typeof ContainerType)[keyof typeof ContainerType];

/** Names of course-ware paths. */
export const coursePath = {
  signal: 'signal',
  uiconfig: 'uiconfig',
  cocos: 'cocos',
  cocosResource: 'cocosResource',
  Schult: 'Schult',
  velk: 'velk',
  velkResource: 'velkResource',
  nobook: 'nobook',
  nobookResource: 'nobookResource',
  ggb: 'ggb',
  ggbResource: 'ggbResource',
} as const;
export type coursePath = (typeof coursePath)[keyof typeof coursePath];

/** View names of the business containers. */
export const ContainerName = {
  courseContainer: 'courseContainer',
  shultContainer: 'shultContainer',
  velkContainer: 'velkContainer',
  nobookContainer: 'nobookContainer',
  ggbContainer: 'ggbContainer',
  collage: 'collageContainer',
} as const;
export type ContainerName = (typeof ContainerName)[keyof typeof ContainerName];

/** Display names by view name. */
export const ContainerText = {
  courseContainer: 'cocos',
  shultContainer: '舒尔特',
  velkContainer: 'VelkinIDE',
  nobookContainer: 'nobook',
  ggbContainer: 'ggb',
  collageContainer: 'collage',
} as const;
export type ContainerText = (typeof ContainerText)[keyof typeof ContainerText];

/** States of a business container, in the order of its life. */
export const ContainerState = {
  NONE: 'NONE',
  LOADING: 'LOADING',
  LOADED: 'LOADED',
  BOOTSTRAPPING: 'BOOTSTRAPPING',
  ACTIVE: 'ACTIVE',
  UPDATING: 'UPDATING',
  RESETTING: 'RESETTING',
  PAUSING: 'PAUSING',
  INACTIVE: 'INACTIVE',
  RESUMING: 'RESUMING',
  DESTROYING: 'DESTROYING',
  DESTROYED: 'DESTROYED',
} as const;
export type ContainerState = (typeof ContainerState)[keyof typeof ContainerState];

/** What a container's page asks for when it wants to be closed. */
export const CloseType = {
  RESET: 0,
  DESTROY: 1,
} as const;
export type CloseType = (typeof CloseType)[keyof typeof CloseType];

/** A page's request to close a container, and the answer. */
export const ContainerManagerIpcEvent = {
  ENSURE_CLOSE: 'ContainerManagerEnsureClose',
  RETURN: 'ContainerManagerReturn',
} as const;
export type ContainerManagerIpcEvent = (typeof ContainerManagerIpcEvent)[keyof typeof ContainerManagerIpcEvent];

/** Whether a notice comes before or after the container has handled its signal. */
export const ContainerPeriod = {
  beforeSignal: 0,
  afterSignal: 1,
} as const;
export type ContainerPeriod = (typeof ContainerPeriod)[keyof typeof ContainerPeriod];
