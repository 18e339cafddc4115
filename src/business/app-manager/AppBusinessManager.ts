import { reports } from '@/common/application/reports';
import { IAPMToolPointName } from '@/enum/common';
import globalEventHub, { IAppGlobalEventEnum as Event } from '@/lifecycle/AppEvent';
import { steps } from '../setup/steps';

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

/** Knows how far the application has come, and starts what classes need. */
export class AppBusinessManager {
  private static instance: AppBusinessManager | undefined;

  readonly contextData = { timer: new Map<Event, Occurrence>() };

  static getInstance(): AppBusinessManager {
    return (this.instance ??= new AppBusinessManager());
  }

  init(): void {
    this.bindEvent();
    globalEventHub.emit(Event.APP_START_UP);
  }

  initSubmodules(): void {
    steps.startSourceManager();
    steps.startDownloadManager();
  }

  bindEvent(): void {
    this.batchBindEvents((event) => {
      const now = Date.now();
      this.contextData.timer.set(event, { start: now, end: now });
      if (event === Event.APP_READY) steps.registerModuleScheme();
      if (event === Event.APP_CLASS_ENTERED) this.reportEntry();
    });
  }

  batchBindEvents(handle: (event: Event, args: unknown[]) => void): void {
    for (const event of timedEvents) globalEventHub.on(event, (...args) => handle(event, args));
  }

  /** Milliseconds between two events; nothing when one of them has not occurred. */
  _calcStageTime(first: Event, second: Event): number | undefined {
    const [before, after] = [first, second].map((event) => this.contextData.timer.get(event));
    return before && after && after.start - before.end;
  }

  private reportEntry(): void {
    const duration = this._calcStageTime(Event.APP_BEFORE_CLASS_ENTER, Event.APP_CLASS_ENTERED);
    if (duration && duration > 0) reports._log2APMV2({ point: IAPMToolPointName.GO_CLASS_DURATION, duration });
  }
}

export const AppManager = AppBusinessManager.getInstance();
