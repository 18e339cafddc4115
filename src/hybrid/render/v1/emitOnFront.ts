import type { PageMessenger } from '../../sharedIPC/messenger';
import { type EmitMessage, type EmitOptions, PAGE_BUS } from '../../sharedIPC/v1/pageBus';
import { ActionRegister } from './actionRegister';

/** A page's end of the event bus. */
export class KCefClientEmitOn {
  static readonly ActionRegister = ActionRegister;

  constructor(private readonly client: PageMessenger) {}

  /** Options given as a text name the target. */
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
