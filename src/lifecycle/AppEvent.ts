import { IAppGlobalEventEnum, type AppGlobalEventArguments } from '@/enum/globalEvents';
import { PcStageLog } from '@/logger';
import { EventHub } from '@/utils/events';

export { IAppGlobalEventEnum };

type Name = IAppGlobalEventEnum;
type Listener<Event extends Name> = (...args: AppGlobalEventArguments[Event]) => void;
/** What the bus below keeps: it knows nothing of arguments. */
type AnyListener = (...args: never[]) => void;

/**
 * The main process's one channel for what happens to the application as a whole. Every emission stands in the log, so
 * that the log tells the order of the application's life.
 */
export class APPGlobalEventHub {
  private static instance: APPGlobalEventHub | undefined;

  private hub = new EventHub();

  static getInstance(): APPGlobalEventHub {
    return (this.instance ??= new APPGlobalEventHub());
  }

  emit<Event extends Name>(event: Event, ...args: AppGlobalEventArguments[Event]): void {
    PcStageLog.info(`APP_GLOBAL_EVENTS: ${event}`);
    this.hub.emit(event, ...args);
  }

  on<Event extends Name>(event: Event, listener: Listener<Event>): () => void {
    return this.hub.on(event, listener as AnyListener);
  }

  /** Answers a function that takes the listener away before its time. */
  once<Event extends Name>(event: Event, listener: Listener<Event>): () => void {
    return this.hub.once(event, listener as AnyListener);
  }

  clear(): void {
    this.hub = new EventHub();
  }
}

export default APPGlobalEventHub.getInstance();
