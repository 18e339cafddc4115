import { join } from 'node:path';
import { hear } from '@/common/application/mayCall';
import { isFile } from '@/common/system/file/fs2';
import { ContainerState, type ContainerType, Hooks } from '@/enum/baseContainer';
import { IpcMainHandleChannel } from '@/enum/ipc';
import { host, type HostMessages, type Rect } from '@/shell';
import { ContainerLog as log } from '@/logger';
import { isObject } from '@/utils/kinds';
import { messageOf } from '@/utils/errors';
import { ContainerQueue, type HookTask, type QueuedSignal } from './ContainerQueue';
import { bvLoader, type ContainerLoader } from './loader';
import { bootstrapCommonParams, ENTRY_FILE, hookScript, nextStateMap, recoverScript, signalScript } from './protocol';
import type { ContainerConfig, Params, TaskCallbacks, ViewHandle } from './types';

export interface LoadOptions
  extends TaskCallbacks, Partial<Rect>, Pick<ContainerConfig, 'zIndex' | 'urlSearch' | 'parentBVName'> {
  loader?: ContainerLoader;
}

export interface ParamOptions extends TaskCallbacks {
  params?: Params;
}

export type StartOptions = LoadOptions & ParamOptions;

export interface DestroyOptions extends TaskCallbacks {
  /** Removes the view even if its page does not answer. `onError` is called all the same. */
  inAnyCase?: boolean;
}

type Sender = { readonly page: object };
type StateHandler = () => void;

/** Turns an operation with two callbacks into one that returns a promise. */
export const Promisify =
  <Options extends TaskCallbacks>(operation: (options: Options) => void) =>
  (options?: Omit<Options, keyof TaskCallbacks>): Promise<void> =>
    new Promise((onComplete, onError) => operation({ ...options, onComplete, onError } as Options));

/** One package of course-ware in a view of the room window. It is controlled by hooks, which its page answers. */
export class Container {
  readonly name: string;
  readonly type: ContainerType;
  readonly sourceType: number;
  /** Undefined after the page has given an answer that names no hook. */
  state: ContainerState | undefined = ContainerState.NONE;

  private readonly queue: ContainerQueue;
  private readonly stateHandlerMap = new Map<ContainerState | undefined, StateHandler[]>();
  private blockSignals: object[] = [];
  private recoverSignals: readonly object[] | undefined;
  private recovered: (() => void) | undefined;
  private startParams: Params | undefined;
  private viewInstance: ViewHandle | undefined;
  private stopListening: (() => void) | undefined;

  constructor(
    readonly id: string,
    readonly config: ContainerConfig,
    private readonly messages: Pick<HostMessages, 'on'> = host.messages,
  ) {
    ({ name: this.name, type: this.type, sourceType: this.sourceType } = config);
    this.queue = new ContainerQueue(config, () => (this.blockSignals = []));
  }

  get active(): boolean {
    return this.state === ContainerState.ACTIVE;
  }

  /** Whether there is a page that can answer. The view may have crashed, or another page may have removed it. */
  get isAlive(): boolean {
    return this.viewInstance?.page.isUsable() ?? false;
  }

  /** The package that the page shows since its last turn; null if there is none. */
  get shownTid(): number | null {
    return this.queue.shown;
  }

  // --- operations ----------------------------------------------------------------------------------------------------

  /** `onComplete` is called when the page has loaded. The bootstrap comes after that, as after every load. */
  async start({ params, ...options }: StartOptions = {}): Promise<void> {
    this.load(options);
    log.info(`容器启动: params ${JSON.stringify(params)}`);
    this.startParams = params;
  }

  load({ onError, onComplete, ...options }: LoadOptions = {}): void {
    this.queue.add({ hook: Hooks.LOAD, work: () => this.openView(options), onError, onComplete });
  }

  bootstrap(options: ParamOptions = {}): void {
    this.queue.add(this.bootstrapTask(options));
  }

  update({ params, ...callbacks }: ParamOptions = {}): void {
    this.queue.add(this.task(Hooks.UPDATE, ContainerState.UPDATING, callbacks, params));
  }

  pause(callbacks: TaskCallbacks = {}): void {
    this.queue.add(this.task(Hooks.PAUSE, ContainerState.PAUSING, callbacks));
  }

  resume(callbacks: TaskCallbacks = {}): void {
    this.queue.add(this.task(Hooks.RESUME, ContainerState.ACTIVE, callbacks));
  }

  reset(callbacks: TaskCallbacks = {}): void {
    this.queue.add(this.task(Hooks.RESET, ContainerState.RESETTING, callbacks));
  }

  /** If the page does not answer, its view stays unless `inAnyCase` is set. The next call removes it without asking. */
  destroy({ onError, onComplete, inAnyCase = false }: DestroyOptions = {}): void {
    const asking = this.task(Hooks.DESTROY, ContainerState.DESTROYED, {});
    const removeView = (): void => {
      // The page may have answered an earlier hook late, which has changed the state.
      if (this.state !== ContainerState.DESTROYED) this.changeState(ContainerState.DESTROYED);
      this.viewInstance?.remove();
      this.forgetView();
    };
    this.queue.add({
      ...asking,
      work: () => {
        // The held signals were meant for this interaction, not for the next one.
        this.blockSignals = [];
        if (this.state === ContainerState.DESTROYED) this.queue.complete();
        else asking.work();
      },
      onComplete: () => {
        removeView();
        onComplete?.();
      },
      onError: (failure) => {
        if (inAnyCase && failure.timeout) removeView();
        onError?.(failure);
      },
    });
  }

  promisedUpdate = Promisify<ParamOptions>((options) => this.update(options));
  promisedReset = Promisify((options) => this.reset(options));
  promisedDestroy = Promisify<DestroyOptions>((options) => this.destroy(options));
  // @offered: the next four.
  promisedLoad = Promisify<LoadOptions>((options) => this.load(options));
  promisedBootstrap = Promisify<ParamOptions>((options) => this.bootstrap(options));
  promisedPause = Promisify((options) => this.pause(options));
  promisedResume = Promisify((options) => this.resume(options));

  /** Called when the registry drops the container. Ends all waiting and sends nothing more. The view stays. */
  release(): void {
    this.forgetView();
    this.queue.close();
  }

  // --- signals -------------------------------------------------------------------------------------------------------

  /** Queues a signal behind all earlier ones. */
  addSignal(signal: QueuedSignal): void {
    this.queue.addSignal(signal);
  }

  dropSignals(): void {
    this.queue.dropSignals();
  }

  /** Sends signals to the page, or holds them until the container is active. */
  receiveSignal(signals: readonly object[]): void {
    if (!this.active) {
      for (const signal of signals) this.blockSignals.push(signal);
      return;
    }
    this.run(signalScript(signals), '容器的bv实例不存在，信令处理失败');
  }

  /** While the container is not active, this only keeps the latest list and returns nothing. */
  recover(signals: readonly object[]): Promise<void> | undefined {
    if (!this.active) return void (this.recoverSignals = signals);
    return new Promise((resolve) => {
      this.recovered = resolve;
      this.run(recoverScript(signals), '容器的bv实例不存在，信令处理失败');
    });
  }

  // --- the page's answers --------------------------------------------------------------------------------------------

  hookFinished(sender: Sender, answer: unknown): void {
    if (sender.page !== this.viewInstance?.page) return;
    const hookName = isObject(answer) ? answer.hookName : undefined;
    const state = nextStateMap.get(hookName);
    log.info(`容器：${this.id},生命周期结束: ${String(hookName)}，进入: ${state}`);
    this.changeState(state);
    this.queue.complete();
    // The bootstrap is urgent: hooks that were asked for during the load mean nothing to the page before it.
    if (hookName === Hooks.LOAD)
      this.queue.add({ ...this.bootstrapTask({ params: this.startParams }), isUrgent: true });
  }

  recoverFinished(sender: Sender): void {
    if (sender.page === this.viewInstance?.page) this.recovered?.();
  }

  // --- state ---------------------------------------------------------------------------------------------------------

  /** @offered */
  addStateHandler(state: ContainerState, handler: StateHandler): void {
    this.stateHandlerMap.set(state, [...this.getStateHandlers(state), handler]);
  }

  /** Removes all handlers for the state if none is given. @offered */
  removeStateHandler(state: ContainerState, handler?: StateHandler): void {
    this.stateHandlerMap.set(state, handler ? this.getStateHandlers(state).filter((other) => other !== handler) : []);
  }

  getStateHandlers(state: ContainerState | undefined): readonly StateHandler[] {
    return this.stateHandlerMap.get(state) ?? [];
  }

  changeState(state: ContainerState | undefined): void {
    this.state = state;
    for (const handler of this.getStateHandlers(state)) handler();
    if (state === ContainerState.RESETTING || state === ContainerState.DESTROYING) this.blockSignals = [];
    if (!this.active) return;
    if (this.recoverSignals) void this.recover(this.recoverSignals);
    this.recoverSignals = undefined;
    if (this.blockSignals.length > 0) this.receiveSignal(this.blockSignals.splice(0));
  }

  triggerHook(hook: Hooks, params?: Params): void {
    this.run(hookScript(hook, params), '容器的bv实例不存在, 生命周期处理失败');
  }

  private task(hook: Hooks, state: ContainerState, { onError, onComplete }: TaskCallbacks, params?: Params): HookTask {
    const work = (): void => {
      this.changeState(state);
      this.triggerHook(hook, params);
      // Without a page no answer can come, and the next start must not wait for one.
      if (!this.isAlive) this.queue.abandon();
    };
    return { hook, work, onError, onComplete };
  }

  private bootstrapTask({ params, ...callbacks }: ParamOptions): HookTask {
    return this.task(Hooks.BOOTSTRAP, ContainerState.BOOTSTRAPPING, callbacks, { ...bootstrapCommonParams, ...params });
  }

  // --- the view ------------------------------------------------------------------------------------------------------

  private openView(options: LoadOptions): void {
    const { name, sourceType, config } = this;
    const { mainWindow, location } = config;
    const url = join(config.rootPath, ENTRY_FILE);
    const isAlive = mainWindow.checkAlive(name);
    log.info(`Hooks.LOAD name=${name} isAlive=${isAlive} url=${url}`);
    if (isAlive) {
      this.changeState(ContainerState.RESETTING);
      this.triggerHook(Hooks.RESET);
      mainWindow.destroyBrowserView({ name });
    }
    // Late answers of the old page must not count for the new one.
    this.forgetView();
    this.changeState(ContainerState.LOADING);
    try {
      log.info('check entry file exists', isFile(url));
      this.viewInstance = (options.loader ?? bvLoader).load({
        mainWindow,
        name,
        sourceType,
        url,
        x: options.x ?? (location.x || 0),
        y: options.y ?? (location.y || 0),
        width: options.width ?? (location.width || 1280),
        height: options.height ?? (location.height || 720),
        zIndex: options.zIndex ?? config.zIndex,
        urlSearch: options.urlSearch ?? config.urlSearch,
        parentBVName: options.parentBVName ?? config.parentBVName,
      });
    } catch (error) {
      return log.error(`容器 ${name} 加载失败 错误信息:${messageOf(error)}`);
    }
    // Pages may answer with a one-way message or with the request of the same name. This listens to the messages.
    const heard = (sender: Sender, answer: unknown): void => this.hookFinished(sender, answer);
    const stopAnswers = hear(IpcMainHandleChannel.EV2ContainerHookFinished, heard, this.messages);
    const stopWatch = this.viewInstance.page.on('gone', () => this.queue.abandon());
    this.stopListening = () => {
      stopAnswers();
      stopWatch();
    };
  }

  private forgetView(): void {
    this.stopListening?.();
    this.viewInstance = this.stopListening = undefined;
  }

  /** Does not wait for the script. If it fails, the page does not answer, and the hook times out. */
  private run(script: string, withoutView: string): void {
    log.info(script);
    if (!this.viewInstance?.page.isUsable()) return log.error(`${withoutView}: ${this.name} has no view`);
    this.viewInstance.page.run(script).catch((error: unknown) => log.warn(`script in ${this.name}:`, messageOf(error)));
  }
}
