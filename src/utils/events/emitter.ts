// @offered: this file.

type Listener = (...args: never[]) => void;

/** A small emitter that holds each listener once. */
export class Emitter {
  private readonly events = new Map<string, Listener[]>();

  /** A listener that is there already moves to the end. */
  on(eventName: string, listener: Listener): void {
    this.off(eventName, listener);
    this.events.set(eventName, [...(this.events.get(eventName) ?? []), listener]);
  }

  off(eventName: string, listener: Listener): void {
    const listeners = this.events.get(eventName) ?? [];
    this.events.set(
      eventName,
      listeners.filter((known) => known !== listener),
    );
  }

  emit(eventName: string, args: readonly unknown[] = []): void {
    for (const listener of this.events.get(eventName) ?? []) listener(...(args as never[]));
  }
}

export const emitter = new Emitter();
