type Listener = (...args: never[]) => void;

/**
 * The event bus of the main process. Listeners run at once and in order. If one of them throws, the later ones do not
 * run. Pages can emit any name, so no name has a special meaning here, as "error" has in Node's own emitter.
 */
export class EventHub {
  private readonly listeners = new Map<string, Listener[]>();

  /** Returns a function that removes this listener. */
  on(name: string, listener: Listener): () => void {
    // Lists are replaced and never changed, so that a running emission only calls the listeners that it began with.
    this.listeners.set(name, [...(this.listeners.get(name) ?? []), listener]);
    return () => this.remove(name, listener);
  }

  once(name: string, listener: Listener): () => void {
    let isSpent = false;
    const off = this.on(name, (...args) => {
      // An emission from within the present one may already have called the listener.
      if (isSpent) return;
      isSpent = true;
      off();
      listener(...args);
    });
    return off;
  }

  /** Returns whether anybody listened. */
  emit(name: string, ...args: unknown[]): boolean {
    const listeners = this.listeners.get(name) ?? [];
    for (const listener of listeners) listener(...(args as never[]));
    return listeners.length > 0;
  }

  removeAllListeners(name: string): void {
    this.listeners.delete(name);
  }

  private remove(name: string, listener: Listener): void {
    const listeners = this.listeners.get(name) ?? [];
    const at = listeners.indexOf(listener);
    if (at >= 0) this.listeners.set(name, listeners.toSpliced(at, 1));
  }
}

export const eventHub = new EventHub();
