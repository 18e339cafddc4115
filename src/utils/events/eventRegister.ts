type Callback = () => void;

export const EventName = {
  /** The before-class page has loaded for the first time. */
  MainWindowReady: 'MainWindowReady',
} as const;
export type EventName = (typeof EventName)[keyof typeof EventName];

/** Events of the start, which come only once. Who registers later than the event is never called. */
export class EventRegister {
  private static readonly eventbody = new Map<EventName, Callback[]>();

  /** Returns a function that removes every registration of this callback for this event. */
  static RegistEvent(eventName: EventName, cbfunc: Callback): () => void {
    const callbacks = () => this.eventbody.get(eventName) ?? [];
    this.eventbody.set(eventName, [...callbacks(), cbfunc]);
    return () => {
      this.eventbody.set(
        eventName,
        callbacks().filter((callback) => callback !== cbfunc),
      );
    };
  }

  static EmitEvent(eventName: EventName): void {
    for (const callback of this.eventbody.get(eventName) ?? []) callback();
  }
}
