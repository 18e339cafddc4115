// The page's side of the signal players in the main process. They use the page's event bus.
import { TargetType } from '@/enum/ipc';
import { AISignalPlayerIpcEvent as Ai, SignalManagerIpcEvent, SignalPlayerIpcEvent } from '@/enum/signal';
import { write } from '../pageConsole';
import type { IpcFunc } from './IpcFunc';

type Bus = Pick<IpcFunc, 'emit' | 'on'>;
type Resolve = (answer: unknown) => void;

const toMain = (bus: Bus, event: string, data: unknown = {}): void =>
  bus.emit(event, data, { targetType: TargetType.MAINPROCESS });

/** Moves the signals of a lesson along with the page's media. */
export class BvSignalPlayer {
  private readonly waiting: Resolve[] = [];

  constructor(private readonly bus: Bus) {
    bus.on(SignalPlayerIpcEvent.RETURN_DATA, (signals) => {
      for (const resolve of this.waiting.splice(0))
        resolve(signals instanceof Error ? Promise.reject(signals) : signals);
    });
  }

  update = (time: number): void => toMain(this.bus, SignalPlayerIpcEvent.UPDATE, time);

  seek = (seekTime: number): void => toMain(this.bus, SignalPlayerIpcEvent.SEEK, seekTime);

  /** Resolves with a list of {startTime, data}, which is empty unless a recorded lesson is played. */
  getAllSignals = (): Promise<unknown> =>
    new Promise((resolve) => {
      this.waiting.push(resolve);
      toMain(this.bus, SignalPlayerIpcEvent.GET_DATA);
    });

  /** Reports the position of a live lesson's media. The report with the latest `createTime` counts. */
  signTimeSync = (timeStamp: number, createTime: number, ntpOffset?: number): void =>
    toMain(this.bus, SignalPlayerIpcEvent.SYNC_MEDIA_TIMESTAMP, { timeStamp, createTime, ntpOffset });
}

/** Pages choose the type of their signals. */
type SignalCallback = (signal: never) => void;

/** Delivers the signals whose numbers the page has registered, as soon as the lecture has begun. */
export class BvSignalManager {
  private readonly callbacks: Record<number, SignalCallback[] | undefined> = {};

  constructor(
    private readonly bus: Bus,
    private readonly page: { containerType: string; containerID: number },
  ) {
    bus.on(SignalManagerIpcEvent.CALL_EVENT, (delivery) => {
      const { cbKey, data } = delivery as { cbKey: number; data: never };
      try {
        for (const callback of this.callbacks[cbKey] ?? []) callback(data);
      } catch (error) {
        console.error('信令管理：信令回调出错', error);
      }
    });
  }

  signRegister = <Callback extends SignalCallback>(signo: number, callback: Callback): Callback => {
    const known = this.callbacks[signo];
    this.callbacks[signo] = [...(known ?? []), callback];
    if (!known) toMain(this.bus, SignalManagerIpcEvent.REGISTER_EVENT, { cbKey: signo, ...this.page });
    return callback;
  };

  /** Removes all callbacks of the number, whichever one is given. */
  signUnregister = (signo: number, _callback?: SignalCallback): void => {
    delete this.callbacks[signo];
    toMain(this.bus, SignalManagerIpcEvent.UNREGISTER_EVENT, { cbKey: signo, ...this.page });
  };

  getCbs = () => this.callbacks;
}

export interface PlayAction {
  action?: 'send' | 'close';
  data?: { interactId?: number | string; extData?: object; retry?: unknown };
}

export interface PlayAnswer {
  /** 0 done, 1 failed. */
  status: number;
  errmsg?: string;
  data?: unknown;
}

/** `type` is the name of the question. The answer to an action also has the action's key. */
interface Returned {
  type: string;
  data: unknown;
  key?: number;
}

/** Reads the contents of an AI lesson, and shows and hides its questions. */
export class AiSignalPlayer {
  private readonly waiting = new Map<string, Resolve[]>();
  /** The actions that have no answer yet, by their keys. */
  private readonly actions = new Map<number, (answer: PlayAnswer) => void>();
  private lastAction = 0;
  private readonly errorCallbacks: ((error: unknown) => void)[] = [];
  /** An unanswered action makes the next one fail, but only one: the answer may never come. */
  private refusesNext = false;

  constructor(private readonly bus: Bus) {
    bus.on(Ai.RETURN_DATA, (answer) => (answer instanceof Error ? this.fail(answer) : this.hear(answer as Returned)));
  }

  getAllSignals = () => this.ask(Ai.AI_GET_SIGNALIST);
  getRoomContainers = () => this.ask(Ai.AI_GET_ROOM_CONTAINER);
  getVideoThumbnail = () => this.ask(Ai.AI_GET_VIDEO_THUMBNAIL);
  /** No lesson has a menu, so there is nothing to ask the main process for. */
  getMenuList = async (): Promise<unknown[]> => [];

  onContainerError = (callback: (error: unknown) => void): void => void this.errorCallbacks.push(callback);

  playAction = (actionData?: PlayAction): Promise<PlayAnswer> | undefined => {
    if (!actionData?.action || !actionData.data) return void write('AI_PLAY_ACTION 参数错误', actionData);
    write('AI_PLAY_ACTION start', JSON.stringify(actionData));
    if (this.refusesNext) {
      write('AI_PLAY_ACTION resolve last playAction');
      this.refusesNext = false;
      return Promise.resolve({ status: 1, errmsg: '当前有尚未处理的action', data: {} });
    }
    this.refusesNext = true;
    return new Promise((resolve) => {
      const key = ++this.lastAction;
      this.actions.set(key, resolve);
      toMain(this.bus, Ai.AI_PLAY_ACTION, { ...actionData, key });
    });
  };

  private ask(type: string): Promise<unknown> {
    return new Promise((resolve) => {
      this.waiting.set(type, [...(this.waiting.get(type) ?? []), resolve]);
      toMain(this.bus, type);
    });
  }

  /** An answer that was lost does not say which question it belongs to, so all of them fail. */
  private fail(error: Error): void {
    const resolves = [...this.waiting.values()].flat();
    this.waiting.clear();
    for (const resolve of resolves) resolve(Promise.reject(error));
  }

  private hear({ type, data, key }: Returned): void {
    if (type === Ai.AI_CONTAINER_ERROR_CB) return this.errorCallbacks.forEach((callback) => callback(data));
    if (type === Ai.AI_PLAY_ACTION) return this.hearAction(data as object, key ?? 0);
    const resolves = this.waiting.get(type);
    if (!resolves) return write(`${type}没有对应的resolve！！！`);
    this.waiting.delete(type);
    for (const resolve of resolves) resolve(data);
  }

  private hearAction(data: object, key: number): void {
    write('收到AI_PLAY_ACTION的返回数据', JSON.stringify(data));
    const resolve = this.actions.get(key);
    if (!resolve) return write(`${Ai.AI_PLAY_ACTION}没有对应的resolve！！！`);
    write('handle AI_PLAY_ACTION return data');
    this.actions.delete(key);
    this.refusesNext = false;
    resolve({ status: 0, ...data });
  }
}
