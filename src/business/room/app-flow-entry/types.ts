import type MainWindow from '@/common/application/windows/room/MainWindowManager';
import type { ExitRoomType } from '@/enum/common';
import type { HostWindow } from '@/shell';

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

/** Who makes the pupil leave, and what the way out needs. */
export type ExitRequest =
  /** A page of the first generation: its window's id, and the page's arguments. */
  | { from: typeof ExitRoomType.fromActionV1; options: readonly [window: number, ...args: unknown[]] }
  /** A page of the second generation: the ids of its window and view, and the room that is open. */
  | { from: typeof ExitRoomType.fromActionV2; options: { config: unknown; v2MainWindow?: MainWindow } }
  /** The room's window is about to close. */
  | { from: typeof ExitRoomType.fromWindowClose; options: { liveRoomWindow: HostWindow } }
  /** A page without which there is no class has crashed: the class is to be entered again. */
  | { from: typeof ExitRoomType.fromWindowCrash; options: Record<string, never> }
  /** The crashed room is to close now. */
  | { from: typeof ExitRoomType.fromActionDispatch };

/** What entries see of the application manager. */
export interface EntryOwner {
  emit(event: string, ...args: unknown[]): unknown;
  stage(stage: IAPPStageEnum, context?: StageContext): void;
}

export interface Entry<Args> {
  /** True once the work has begun; what becomes of it is told by the log and the events. */
  execute(args: Args, context?: unknown): Promise<boolean>;
}
