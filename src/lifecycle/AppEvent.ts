import { IAppGlobalEventEnum, type AppGlobalEventArguments } from '@/enum/globalEvents';
import { PcStageLog } from '@/logger';
import { EventHub } from '@/utils/events';

export { IAppGlobalEventEnum };

type Name = IAppGlobalEventEnum;
type Listener<Event extends Name> = (...args: AppGlobalEventArguments[Event]) => void;
/** The type that `EventHub` uses for listeners. It does not know their arguments. */
type AnyListener = (...args: never[]) => void;

/**
 * The main process's only channel for events of the application as a whole. Every event is logged, so that the log
 * shows their order.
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

  /** Returns a function that removes the listener before the event has come. */
  once<Event extends Name>(event: Event, listener: Listener<Event>): () => void {
    return this.hub.once(event, listener as AnyListener);
  }

  /** @offered */
  clear(): void {
    this.hub = new EventHub();
  }
}

export default APPGlobalEventHub.getInstance();
