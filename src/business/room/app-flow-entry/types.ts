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

/** How far the application has come. It only ever reaches `APP_ENTER_ROOM`, and after that `APP_INDEX_PAGE`. */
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

/** Further facts about a change of the stage. */
export interface StageContext {
  roomType?: string | number;
  /** The arguments of the entry, by which the class can be entered again. */
  goClassRoomOpt?: readonly unknown[];
  lessonId?: string | number;
  courseId?: string | number;
  /** The name of the entry that has left a room. */
  from?: string;
}

/** Why the pupil leaves the room, with the data that this kind of exit needs. */
export type ExitRequest =
  /** A page of the first generation: its window's id, and the page's arguments. */
  | { from: typeof ExitRoomType.fromActionV1; options: readonly [window: number, ...args: unknown[]] }
  /** A page of the second generation: the ids of its window and view, and the room that is open. */
  | { from: typeof ExitRoomType.fromActionV2; options: { config: unknown; v2MainWindow?: MainWindow } }
  /** The room's window is about to close. */
  | { from: typeof ExitRoomType.fromWindowClose; options: { liveRoomWindow: HostWindow } }
  /** A page that the class needs has crashed. The class is to be entered again. */
  | { from: typeof ExitRoomType.fromWindowCrash; options: Record<string, never> }
  /** The crashed room is to close now. */
  | { from: typeof ExitRoomType.fromActionDispatch };

/** The part of the application manager that entries use. */
export interface EntryOwner {
  emit(event: string, ...args: unknown[]): unknown;
  stage(stage: IAPPStageEnum, context?: StageContext): void;
}

export interface Entry<Args> {
  /** Returns true as soon as the work has begun. The log and the events tell how it ends. */
  execute(args: Args, context?: unknown): Promise<boolean>;
}
