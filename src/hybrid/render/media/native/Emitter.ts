type Listener = (...args: never[]) => void;

/** Events by name. If a listener throws, the page gets an uncaught error, and the sender and other listeners go on. */
export class Emitter<Events extends Record<keyof Events, unknown[]>> {
  #listeners: { name: keyof Events; listener: Listener }[] = [];

  on<Name extends keyof Events>(name: Name, listener: (...args: Events[Name]) => void): this {
    this.#listeners.push({ name, listener: listener as unknown as Listener });
    return this;
  }

  off<Name extends keyof Events>(name: Name, listener: (...args: Events[Name]) => void): this {
    this.#listeners = this.#listeners.filter((one) => one.name !== name || one.listener !== (listener as unknown));
    return this;
  }

  removeAllListeners(): void {
    this.#listeners = [];
  }

  protected emit(name: keyof Events, ...args: unknown[]): void {
    for (const { listener } of this.#listeners.filter((one) => one.name === name)) {
      try {
        listener(...(args as never[]));
      } catch (error) {
        reportError(error);
      }
    }
  }
}
