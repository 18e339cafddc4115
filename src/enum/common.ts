/** Names of the measuring points. */
export const IAPMToolPointName = {
  GO_CLASS_DURATION: 'room_enter_done',
  ROOM_CRASH: 'room_crash',
  CONTAINER_ERROR: 'container_error',
  LECTURE_DOWNLOAD_CACHE: 'lecture_download_cache',
  LECTURE_DOWNLOAD_TIME: 'lecture_download_time',
  VIDEO_CACHE: 'video_cache',
  LECTURE_DOWNLOAD_METRICS: 'lecture_download_metrics',
  TALVIK_USED_MODULE: 'talvik_used_module',
  SYSTEM_INFO_METRICS: 'system_info_metrics',
} as const;
/**
 * Constant and type share one name, so a single import serves for both. The type is the union of
 * the values, such as 'room_enter_done', and not of the keys.
 */
export type IAPMToolPointName = (typeof IAPMToolPointName)[keyof typeof IAPMToolPointName];

export const IMG_TYPE = {
  PNG: 'PNG',
  JPEG: 'JPEG',
  JPG: 'JPG',
} as const;
/**
 * JPEG and JPG are different values here, so code that compares with one of them does not cover
 * the other.
 */
export type IMG_TYPE = (typeof IMG_TYPE)[keyof typeof IMG_TYPE];

/** What the persistent store writes in place of an absent value and of null. */
export const EmptyValueMap = {
  UNDEFINED: 'undefined',
  NULL: 'null',
} as const;
/**
 * A real text 'undefined' or 'null' cannot be told from these marks: it is read back as an absent
 * value or as null.
 */
export type EmptyValueMap = (typeof EmptyValueMap)[keyof typeof EmptyValueMap];

export const PackageEnviroment = {
  FORMAL: 'formal',
  TEST: 'test',
} as const;
export type PackageEnviroment = (typeof PackageEnviroment)[keyof typeof PackageEnviroment];

/** Who made the pupil leave the room. */
export const ExitRoomType = {
  fromActionV1: 'fromActionV1',
  fromActionV2: 'fromActionV2',
  fromWindowClose: 'fromWindowClose',
  fromWindowCrash: 'fromWindowCrash',
  fromActionDispatch: 'fromActionDispatch',
} as const;
export type ExitRoomType = (typeof ExitRoomType)[keyof typeof ExitRoomType];

/**
 * The numbers start at 1, so none of them is falsy.
 */
export const ExitRoomCloseType = {
  origin: 1,
  crash: 2,
  action: 3,
} as const;
export type ExitRoomCloseType = (typeof ExitRoomCloseType)[keyof typeof ExitRoomCloseType];
