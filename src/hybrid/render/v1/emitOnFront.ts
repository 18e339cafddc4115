import type { PageMessenger } from '../../sharedIPC/messenger';
import { type EmitMessage, type EmitOptions, PAGE_BUS } from '../../sharedIPC/v1/pageBus';
import { write } from '../pageConsole';

type Action = (...args: unknown[]) => unknown;

/** Keeps a page's functions under names that the page chooses. */
class ActionRegister {
  private static readonly actions = new Map<string, Action[]>();

  /** Returns a function that removes exactly this registration. */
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

/** A page's end of the event bus. */
export class KCefClientEmitOn {
  static readonly ActionRegister = ActionRegister;

  constructor(private readonly client: PageMessenger) {}

  /** A text in place of the options names the target. */
  emit(eventName: string, data: unknown, options: string | EmitOptions = {}): void {
    const target = typeof options === 'string' ? { targetName: options } : options;
    const source = { _sourceID: this.client.windowId, _sourceContainer: 'browserWindow' };
    try {
      this.client.send(PAGE_BUS, { eventName, data, options: { ...target, ...source } } satisfies EmitMessage);
    } catch (error) {
      console.error(error);
    }
  }

  on(eventName: string, callback: (data: unknown, extInfo: object) => void): void {
    this.client.on(eventName, (data, extInfo) => callback(data, { ...(extInfo as object) }));
  }
}
