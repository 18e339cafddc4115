type Listener = (...args: never[]) => void;

/**
 * The event bus of the main process. Listeners run at once, in order; one that throws ends the emission. Pages can emit
 * any name, so none has a meaning of its own here (Node's emitter gives "error" one).
 */
export class EventHub {
  private readonly listeners = new Map<string, Listener[]>();

  /** Gives a function that takes this listener away again. */
  on(name: string, listener: Listener): () => void {
    // Lists are replaced, never changed, so that a running emission keeps to the listeners that it began with.
    this.listeners.set(name, [...(this.listeners.get(name) ?? []), listener]);
    return () => this.remove(name, listener);
  }

  once(name: string, listener: Listener): () => void {
    let isSpent = false;
    const off = this.on(name, (...args) => {
      // An emission from within another one may reach it first.
      if (isSpent) return;
      isSpent = true;
      off();
      listener(...args);
    });
    return off;
  }

  /** True when somebody listened. */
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
