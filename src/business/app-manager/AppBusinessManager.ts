import { downloadManager } from '@/business/download/downloadManager';
import {
  BaseWindowEntry,
  ExitRoomEntry,
  type ExitRequest,
  GoClassRoomEntry,
  IAPPStageEnum,
  IEntryEnum,
  StartClassEntry,
  type StageContext,
} from '@/business/room/app-flow-entry';
import { EV2AppInit } from '@/business/room/baseRoomController/EV2AppInit';
import { LocalLoadManager } from '@/common/localLoadManager';
import { apmTool } from '@/common/monitor';
import { appState } from '@/data/appState';
import type { RoomInfo } from '@/data/appStateGroups';
import { ExitRoomType, IAPMToolPointName } from '@/enum/common';
import globalEventHub, { IAppGlobalEventEnum as Event } from '@/lifecycle/AppEvent';
import { GoClassRoomLog, MainLog as log } from '@/logger';
import { errorJson } from '@/utils/errors';
import { EventHub } from '@/utils/events';

/** When an event last occurred. */
interface Occurrence {
  start: number;
  end: number;
}

/** Stages of the application whose times are kept. */
const timedEvents = [
  Event.APP_START_UP,
  Event.APP_INDEXED_LAUNCHED,
  Event.APP_USER_LOGGED_IN,
  Event.APP_BEFORE_CLASS_ENTER,
  Event.APP_CLASS_ENTERED,
  Event.APP_BEFORE_CLASS_EXIT,
  Event.APP_CLASS_EXITED,
  Event.APP_READY,
] as const;

interface ContextData extends StageContext {
  timer: Map<Event, Occurrence>;
  goClassRoomOpt: readonly unknown[];
}

/** A crashed room is closed only after this time, so that everybody can notice the crash first. */
const CLOSE_CRASHED_AFTER_MS = 200;

/** Enters and leaves classes when pages ask for it, and keeps the present stage of the application. */
export class AppBusinessManager extends EventHub {
  private static instance: AppBusinessManager | undefined;

  readonly contextData: ContextData = { timer: new Map(), goClassRoomOpt: [] };
  readonly entry = {
    GoClassRoomEntry: new GoClassRoomEntry(this),
    StartClassEntry: new StartClassEntry(this),
    ExitRoomEntry: new ExitRoomEntry(this),
    BaseWindowEntry: new BaseWindowEntry(this),
  };

  static getInstance(): AppBusinessManager {
    return (this.instance ??= new AppBusinessManager());
  }

  init(): void {
    this.bindEvent();
    globalEventHub.emit(Event.APP_START_UP);
  }

  initSubmodules(): void {
    downloadManager.init();
  }

  /** Runs an entry. Only those for entering and leaving a class do anything. */
  async entryHandle(type: typeof IEntryEnum.GoClassRoomEntry, args: readonly unknown[]): Promise<void>;
  async entryHandle(type: typeof IEntryEnum.ExitRoomEntry, args: ExitRequest): Promise<void>;
  async entryHandle(type: IEntryEnum, args: unknown): Promise<void>;
  async entryHandle(type: IEntryEnum, args: unknown): Promise<void> {
    if (type === IEntryEnum.GoClassRoomEntry) {
      globalEventHub.emit(Event.APP_BEFORE_CLASS_ENTER);
      await this.entry.GoClassRoomEntry.execute(args as readonly unknown[]);
    } else if (type === IEntryEnum.ExitRoomEntry) {
      globalEventHub.emit(Event.APP_BEFORE_CLASS_EXIT);
      await this.entry.ExitRoomEntry.execute(args as ExitRequest);
    }
    log.info('entryHandle done', type);
  }

  exitRoom(request: ExitRequest): void {
    this.entryHandle(IEntryEnum.ExitRoomEntry, request).catch((error: unknown) =>
      GoClassRoomLog.error('退出教室异常', errorJson(error)),
    );
  }

  classGoesOn(): void {
    const { roomType, lessonId, courseId } = this.contextData;
    // The lecture of the last window has emptied the room's state.
    appState._setRoomState({ roomType: roomType as RoomInfo['roomType'], lessonId, courseId });
    this.stage(IAPPStageEnum.APP_ENTER_ROOM, { roomType, lessonId, courseId });
  }

  stage(stage: IAPPStageEnum, context: StageContext = {}): void {
    log.info('当前阶段：', stage);
    this.updateContext(context);
    const { lessonId, courseId, roomType, from } = context;
    if (stage === IAPPStageEnum.APP_ENTER_ROOM) {
      apmTool._SyncCommonArgs({ lessonid: lessonId, courseid: courseId }, { roomType });
    }
    if (stage === IAPPStageEnum.APP_INDEX_PAGE && from) {
      apmTool._SyncCommonArgs({ lessonid: '', courseid: '' }, { roomType: '' });
      globalEventHub.emit(Event.APP_CLASS_EXITED, {});
    }
    globalEventHub.emit(Event.STAGE_CHANGED, stage);
  }

  updateContext(data: StageContext): void {
    Object.assign(this.contextData, data);
  }

  bindEvent(): void {
    this.batchBindEvents((event) => {
      const now = Date.now();
      this.contextData.timer.set(event, { start: now, end: now });
      if (event === Event.APP_READY) LocalLoadManager.getInstance()._initProtocol();
      if (event === Event.APP_CLASS_ENTERED) this.reportEntry();
    });
    const reEnter = (config: { doClose: boolean }): void => this.handleReEnterRoom(config);
    this.on(Event.APP_REENTER_ROOM, reEnter);
    globalEventHub.on(Event.APP_REENTER_ROOM, reEnter);
  }

  batchBindEvents(handle: (event: Event, args: unknown[]) => void): void {
    for (const event of timedEvents) globalEventHub.on(event, (...args) => handle(event, args));
  }

  /** Enters the last class again. With `doClose`, it first waits until the old room has closed. */
  handleReEnterRoom(config: { doClose?: boolean } = {}): void {
    log.info('APP_REENTER_ROOM', config);
    // Before the old room has closed, the pupil may leave or enter another class.
    const isWanted = EV2AppInit.presentWish();
    const enter = (): void => {
      if (!isWanted()) return;
      this.entryHandle(IEntryEnum.GoClassRoomEntry, this.contextData.goClassRoomOpt).catch((error: Error) =>
        log.error('handleReEnterRoom error', error.message),
      );
    };
    if (!config.doClose) {
      enter();
      return;
    }
    this.stageChange(IAPPStageEnum.APP_INDEX_PAGE, enter);
    setTimeout(() => {
      if (EV2AppInit.isBroken) {
        void this.entryHandle(IEntryEnum.ExitRoomEntry, { from: ExitRoomType.fromActionDispatch });
      }
    }, CLOSE_CRASHED_AFTER_MS);
  }

  /** Calls `execute` if the next change of the stage leads to this stage. Any other change ends the waiting. */
  stageChange(stageText: IAPPStageEnum, execute: (stage: string) => void): void {
    globalEventHub.once(Event.STAGE_CHANGED, (stage) => {
      if (stage !== stageText) return;
      log.info('stageChange call', stage);
      execute(stage);
    });
  }

  /** Returns the milliseconds between two events, or nothing if one of them has not occurred. */
  _calcStageTime(first: Event, second: Event): number | undefined {
    const [before, after] = [first, second].map((event) => this.contextData.timer.get(event));
    return before && after && after.start - before.end;
  }

  private reportEntry(): void {
    const duration = this._calcStageTime(Event.APP_BEFORE_CLASS_ENTER, Event.APP_CLASS_ENTERED);
    if (duration && duration > 0) apmTool._log2APMV2({ point: IAPMToolPointName.GO_CLASS_DURATION, duration });
  }
}

export const AppManager = AppBusinessManager.getInstance();
