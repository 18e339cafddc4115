import { write } from '../pageConsole';

type Action = (...args: unknown[]) => unknown;

/** Functions of a page under names of its own. */
export class ActionRegister {
  private static readonly actions = new Map<string, Action[]>();

  /** Answers what takes exactly this registration back. */
  static registerAction(action: string, fn: Action): () => void {
    write('registerAction', action);
    const entry: Action = (...args) => fn(...args);
    this.actions.set(action, [...(this.actions.get(action) ?? []), entry]);
    return () => {
      this.actions.set(
        action,
        (this.actions.get(action) ?? []).filter((other) => other !== entry),
      );
    };
  }

  static callbackEmitter(action: string, ...args: unknown[]): void {
    for (const fn of this.actions.get(action) ?? []) {
      write('callbackEmitter', action);
      fn(...args);
    }
  }
}
