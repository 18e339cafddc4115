import type { PageMessenger } from '../../sharedIPC/messenger';
import { BUS, type BusTarget, type EmitMessage, type ExtInfo } from '../../sharedIPC/v2/bus';
import { write } from '../pageConsole';
import { firstKey, hearWholePage } from '../wholePage';

type Options = string | BusTarget;
type Callback = (reply: unknown) => void;

/** How long the receiver of an event waits before it sends its answer. */
const ANSWER_AFTER_MS = 10;
/** How long after the first answer the sender still accepts further ones. */
const DONE_AFTER_MS = 100;

/** A page's end of the event bus between the pages of a room window and the main process. */
export class IpcFunc {
  private lastCallback = firstKey;

  constructor(
    private readonly client: PageMessenger,
    private readonly container: 'browserWindow' | 'browserView',
  ) {
    // Events are addressed to a page, not to one of its frames.
    hearWholePage(client);
  }

  /**
   * After the name and the data come a callback for the answer, options, or both. A text in place of the options names
   * the target. If the answer is too large for a page, the callback gets an error.
   */
  emit = (eventName: string, data?: unknown, ...rest: [] | [Options | Callback] | [unknown, Options?]): void => {
    const callback = typeof rest[0] === 'function' ? (rest[0] as Callback) : undefined;
    const given = (rest.length > 1 ? rest[1] : callback ? undefined : rest[0]) as Options | undefined;
    const options: EmitMessage['options'] = {
      ...(typeof given === 'string' ? { targetName: given } : given),
      _sourceID: this.client.pageId,
      _sourceContainer: this.container,
    };
    if (callback) options._callback = { channel: this.expectAnswer(eventName, callback) };
    try {
      this.client.send(BUS, { eventName, data, options } satisfies EmitMessage);
    } catch (error) {
      console.error(error);
    }
  };

  /** If the sender waits for an answer, the data has a function `__callback__` that sends it. */
  on = (eventName: string, listener: (data: unknown, extInfo: object) => void): void => {
    this.client.on(eventName, (data, extInfo) => {
      const { _callback } = (extInfo ?? {}) as Partial<ExtInfo>;
      if (_callback && typeof data === 'object' && data !== null)
        Object.assign(data, { __callback__: (reply: unknown) => this.answer(extInfo as ExtInfo, reply) });
      listener(data, { ...(extInfo as object) });
    });
  };

  private expectAnswer(eventName: string, callback: Callback): string {
    const channel = `EV2EmitReturnData_${eventName}_${this.client.pageId}_${this.lastCallback++}`;
    const stop = this.client.on(channel, (reply) => {
      setTimeout(stop, DONE_AFTER_MS);
      callback(reply);
    });
    return channel;
  }

  private answer(extInfo: ExtInfo, reply: unknown): void {
    const channel = extInfo._callback?.channel;
    if (!channel) return write('emiton 兼容 callback 异常', extInfo);
    const { sourceID: targetId, sourceContainer } = extInfo;
    const targetType = sourceContainer as BusTarget['targetType'];
    setTimeout(() => this.emit(channel, reply, { targetId, targetType }), ANSWER_AFTER_MS);
  }
}
