import type { Events, Unsubscribe } from './types';

type Listener = (...args: unknown[]) => void;

/** Typed events. An event goes to the listeners that were there when it was emitted, in their order. */
export class Emitter<Map extends Record<keyof Map, unknown[]>> implements Events<Map> {
  private readonly listeners = new globalThis.Map<keyof Map, Listener[]>();

  on<Name extends keyof Map>(name: Name, listener: (...args: Map[Name]) => void): Unsubscribe {
    const entry = listener as unknown as Listener;
    this.listeners.set(name, [...(this.listeners.get(name) ?? []), entry]);
    return () => this.drop(name, entry);
  }

  once<Name extends keyof Map>(name: Name, listener: (...args: Map[Name]) => void): Unsubscribe {
    const off = this.on(name, (...args) => {
      off();
      listener(...args);
    });
    return off;
  }

  emit<Name extends keyof Map>(name: Name, ...args: Map[Name]): boolean {
    const now = this.listeners.get(name);
    if (!now?.length) return false;
    for (const listener of now) listener(...args);
    return true;
  }

  /** Resolves with the next event of that name. */
  next<Name extends keyof Map>(name: Name): Promise<Map[Name]> {
    return new Promise((done) => this.once(name, (...args) => done(args)));
  }

  private drop(name: keyof Map, listener: Listener): void {
    const left = (this.listeners.get(name) ?? []).slice();
    const index = left.indexOf(listener);
    if (index < 0) return;
    left.splice(index, 1);
    this.listeners.set(name, left);
  }
}
