/** Field `eletype` of crash records. */
export const CRASH_TYPE = {
  BEFORE_CLASS: '0',
  IN_CLASS: '1',
} as const;
export type CRASH_TYPE = (typeof CRASH_TYPE)[keyof typeof CRASH_TYPE];

/** What crashed: a view, a window, or a plug-in in one of them. Field `cr` of crash records. */
export const CR_TYPE = {
  BV: 3,
  BW: 4,
  BWPLUGIN: 5,
  BVPLUGIN: 6,
} as const;
export type CR_TYPE = (typeof CR_TYPE)[keyof typeof CR_TYPE];

/** Generation of the room. Field `eleversion` of crash records. */
export const VERSION = {
  old: 1,
  new: 2,
} as const;
export type VERSION = (typeof VERSION)[keyof typeof VERSION];

/** Kinds of process that the crash reporter tells apart. */
export const CrashType = {
  MainProcess: 'MainProcess',
  BeforeClass: 'BeforeClass',
  V1: 'V1',
  V2: 'V2',
  BV: 'BV',
} as const;
export type CrashType = (typeof CrashType)[keyof typeof CrashType];
