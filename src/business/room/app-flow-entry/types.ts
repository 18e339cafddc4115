/** What the application manager can be asked to do. */
export const IEntryEnum = {
  GoClassRoomEntry: 'GoClassRoomEntry',
  StartClassEntry: 'StartClassEntry',
  ExitRoomEntry: 'ExitRoomEntry',
  RestartEntry: 'RestartEntry',
  BaseWindowEntry: 'BaseWindowEntry',
} as const;
export type IEntryEnum = (typeof IEntryEnum)[keyof typeof IEntryEnum];

/** How far the application has come. Only two of them are ever reached: a room, and the home page after it. */
export const IAPPStageEnum = {
  NORMAL: 'NORMAL',
  START_UP: 'START_UP',
  APP_READY: 'APP_READY',
  APP_INIT: 'APP_INIT',
  APP_INDEX_PAGE: 'APP_INDEX_PAGE',
  APP_ENTER_ROOM: 'APP_ENTER_ROOM',
  APP_IN_ROOM: 'APP_IN_ROOM',
} as const;
export type IAPPStageEnum = (typeof IAPPStageEnum)[keyof typeof IAPPStageEnum];

/** What a change of the stage tells besides the stage itself. */
export interface StageContext {
  roomType?: string | number;
  /** Arguments of the entry, with which it can be made once more. */
  goClassRoomOpt?: readonly unknown[];
  lessonId?: string | number;
  courseId?: string | number;
  /** The entry that has left a room. */
  from?: string;
}

/** What entries see of the application manager. */
export interface EntryOwner {
  stage(stage: IAPPStageEnum, context?: StageContext): void;
}

export interface Entry<Args> {
  /** True once the work has begun; what becomes of it is told by the log and the events. */
  execute(args: Args, context?: unknown): Promise<boolean>;
}
