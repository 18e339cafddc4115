/*
 * Leads signals to the containers that have registered their numbers and carries out one of five
 * operations there, chosen by the type in the package's configuration. Registration must come
 * first, since it fills the maps from number to container and type. A batch is filtered, then its
 * signals are queued with their containers, which call back to begin them. Then the hooks decide,
 * the operation runs and the hooks hear of its end. Records are kept by container name, so that a
 * late failure can be compared with the newest signal before an update is retried.
 */
import { endsWaitingFor, type Turn } from '@/business/container/ContainerQueue';
import { type ContainerManager, containerManager } from '@/business/container/ContainerManager';
import type { ContainerFailure, Params } from '@/business/container/types';
import { v2MonitorManage } from '@/common/monitor';
import { Hooks } from '@/enum/baseContainer';
import { SignLogCode } from '@/enum/log';
import { ContainerSignalType, ContainerSignalTypeText } from '@/enum/signal';
import { ContainerSignalManagerLog as log } from '@/logger';
import { errorJson, messageOf } from '@/utils/errors';
import type { IdGenerator } from '@/utils/IdGenerator';
import { type SignalFilter, signalFilter } from '../common/SignalFilter';
import { dataOf } from '../common/signalData';
import { type NumberedSignal, SignalManager } from '../common/SignalManager';
import type { SignalRecord } from '../types';
import { commonParamsOf, pageInfoOf } from './params';
import { readSignalConfig } from './signalConfig';
import type { CloseSignalInfo, Consumed, ConsumeRecord, ContainerDescription, SignalHook } from './types';

export const CONTAINER_ID_PREFIX = 'consumeSignal_';

const { Normal, Update, Reset, Bootstrap, Close } = ContainerSignalType;

/** Turns the signals of one room into operations of its containers. Each package says which signals do what. */
export abstract class BaseContainerSignalManager extends SignalManager {
  /** How many retries each container has for all its failed updates together. */
  protected abstract readonly CONTAINER_RETRY_MAX: number;
  protected abstract readonly isAIClass: 0 | 1;
  protected abstract readonly consumeIds: IdGenerator;

  protected readonly signalContainerMap = new Map<number, ContainerDescription>();
  private readonly containers = new Map<string, ContainerDescription>();
  private readonly singalTypeMap = new Map<number, ContainerSignalType>();
  /**
   * By container name: the record of the latest signal that is not `Normal`. It is set on arrival,
   * so a signal that still waits already ends the retries of the one before it.
   */
  private readonly currentConsumeMap = new Map<string, ConsumeRecord>();
  /** For each container, the latest signal that has turned it to another page. */
  private readonly turns = new Map<string, NumberedSignal>();
  /**
   * By container name. Nothing lowers a count, so a later update gets no fresh retries once the
   * maximum is reached.
   */
  private readonly errorConsumeMap = new Map<string, { retryCount: number }>();
  private hooks: SignalHook[] = [];

  constructor(
    private readonly makeContainerArgs: () => Params,
    protected readonly registry: ContainerManager = containerManager,
    private readonly filter: Pick<SignalFilter, '_filterMsgIdByInteractId'> = signalFilter,
  ) {
    super('container');
  }

  addHooks(hook: SignalHook): void {
    this.hooks.push(hook);
  }

  /** If two containers claim the same number, the later one gets its signals. */
  registerContainer(descriptions: readonly ContainerDescription[]): void {
    log.info('registerContainer', descriptions.map(({ name }) => name).join());
    for (const description of descriptions) {
      description.signalConfig = readSignalConfig(description.rootPath);
      this.containers.set(description.name, description);
      for (const { signo, type } of description.signalConfig.signalNo) {
        this.addSigno(signo);
        this.singalTypeMap.set(signo, type);
        this.signalContainerMap.set(signo, description);
      }
    }
    this.printMap();
  }

  /**
   * Signals that still wait are not carried out after this, since `isOver` no longer finds their
   * container's name. The hooks go too and must be added again for the next registration.
   */
  unregisterContainers(): void {
    this.containers.clear();
    this.singalTypeMap.clear();
    this.signalContainerMap.clear();
    this.hooks = [];
    this.removeAllSigno();
  }

  getSignalType(signalNo: unknown): ContainerSignalType | undefined {
    return this.singalTypeMap.get(Number(signalNo));
  }

  /**
   * Looks up the signal that undoes the given one: a reset for an update, a close for any other
   * type. If a package has 2 as bootstrap and 4 and 5 as close, asking for 2 gives 4, the first
   * match. `closeSignalNo` is 0 if the package has none.
   */
  queryContainerCloseSignal(signalNo: unknown): CloseSignalInfo | undefined {
    const conf = this.signalContainerMap.get(Number(signalNo));
    if (!conf) return undefined;
    const signalType = this.getSignalType(signalNo)!;
    const closeSignalType = signalType === Update ? Reset : Close;
    const closeSignalNo = conf.signalConfig?.signalNo.find(({ type }) => type === closeSignalType)?.signo ?? 0;
    return { name: conf.name, sourceType: conf.sourceType, signalType, closeSignalNo, closeSignalType };
  }

  printMap(): void {
    const names = (map: Map<unknown, ContainerDescription>): string =>
      JSON.stringify(Object.fromEntries([...map].map(([key, { name }]) => [key, name])));
    log.info(`signalContainerMap ${names(this.signalContainerMap)}`);
    log.info(`containers ${names(this.containers)}`);
    log.info(`singalTypeMap ${JSON.stringify(Object.fromEntries(this.singalTypeMap))}`);
  }

  /** Each container gets its signals in order and does not wait for other containers. */
  handleSignals(batch: NumberedSignal[]): void {
    if (batch.length === 0) return;
    const signals = this.withoutExcluded(batch);
    this.logBatch(signals);
    const past = this.pastTurns(signals);
    for (const signal of signals) this.handleSignal(signal, past.has(signal));
  }

  /** Carries out a signal once more, unless its container has turned to another page since, or has been closed. */
  repeatTurn(signal: SignalRecord): void {
    // The comparison is by identity, so the caller must pass the very object that a hook got in
    // its record. `handleSignal` sets an existing key of `turns` again, which does not lengthen
    // this loop.
    for (const [name, latest] of this.turns) {
      if (latest === signal && this.registry.getContainerByName(name)?.isAlive) this.handleSignal(latest);
    }
  }

  /**
   * Asks all hooks at once. No hooks at all means yes, but a hook without `beforeSignalHandled`
   * means no, because a hook passes only by calling its second argument before its promise
   * settles. One that throws counts as passed.
   */
  async handleBeforeSignalConsume(record: ConsumeRecord): Promise<boolean> {
    const results = await Promise.all(
      this.hooks.map(async (hook) => {
        let passes = false;
        try {
          await hook.beforeSignalHandled?.(record, () => (passes = true));
          return passes;
        } catch (error) {
          log.error('handleBeforeSignalConsume', messageOf(error));
          return true;
        }
      }),
    );
    this.logBeforeHooks(results);
    return results.every(Boolean);
  }

  /** Rejects only if a reset or a close fails. Other failures go to `handleConsumeError`. */
  async handleSignalConsume(record: ConsumeRecord): Promise<true> {
    const { container, signalType, signal, consumeId } = record;
    const onError = (failure: ContainerFailure): Promise<void> => this.handleConsumeError(failure, consumeId);
    const common = commonParamsOf(record, this.isAIClass);
    upload(record, SignLogCode.ContainerInitSign);
    switch (signalType) {
      case Normal:
        log.info('receiveSignal', JSON.stringify(signal));
        container.receiveSignal([signal]);
        break;
      case Update:
        // `common` comes last and so wins over fields of the same name in the signal. A failure is
        // caught here, so the after hooks hear of the update's end without a `failure`, even if a
        // retry is running.
        await container.promisedUpdate({ params: { ...signal, ...common } }).catch(onError);
        break;
      case Reset:
        // Uploaded before the answer, so this step is also recorded for a reset that fails. A
        // close that fails rejects before it reaches the upload below.
        upload(record, SignLogCode.ContainerLoadSign);
        await container.promisedReset();
        return true;
      case Bootstrap:
        await container.start({
          params: { ...this.makeContainerArgs(), pageInfo: pageInfoOf(signal), ...common },
          onError: (failure) => void onError(failure),
        });
        break;
      case Close:
        // Without `inAnyCase` the view of a page that hangs would cover the class until it ends.
        await container.promisedDestroy({ inAnyCase: true });
        break;
      default:
        return true;
    }
    upload(record, SignLogCode.ContainerLoadSign);
    return true;
  }

  handleAfterSignalConsume(consumed: Consumed): Promise<void> {
    return this.tellHooks((hook) => hook.afterSignalHandled?.(consumed));
  }

  triggerHookErrorSignal(failure: ContainerFailure): Promise<void> {
    return this.tellHooks((hook) => hook.errorSignalHandled?.(failure));
  }

  /** Tries a failed update again, unless a newer signal has replaced it or the container has no page. */
  async handleConsumeError(failure: ContainerFailure, consumeId: string): Promise<void> {
    const { name, task, message, timeout } = failure;
    log.error(`handleConsumeError name=${name} task=${task} message=${message} timeout=${timeout}`);
    const current = this.currentConsumeMap.get(name);
    if (!current || this.isOver(current)) return;
    await this.triggerHookErrorSignal(failure);
    // Read again after the hooks, since a newer signal may have arrived meanwhile. As the ids must
    // match, `current` is the failed record itself whenever a retry starts.
    const isLatest = this.currentConsumeMap.get(name)?.consumeId === consumeId;
    if (task !== Hooks.UPDATE || current.signalType !== Update || !isLatest || !current.container.isAlive) return;
    // With a maximum of 3, the counts 1, 2 and 3 lead to a retry and 4 ends it, which makes four
    // attempts for the first update that keeps failing.
    const retryCount = (this.errorConsumeMap.get(name)?.retryCount ?? 0) + 1;
    if (retryCount > this.CONTAINER_RETRY_MAX) return log.error(`the retries of ${name} have passed the maximum`);
    this.errorConsumeMap.set(name, { retryCount });
    log.info(`retry container=${name} retryCount=${retryCount}`);
    // A retry goes past the before and after hooks. If it fails, it comes back here with the same
    // id.
    void this.handleSignalConsume(current);
  }

  protected abstract logBatch(signals: readonly NumberedSignal[]): void;
  protected abstract logBeforeHooks(results: readonly boolean[]): void;

  /** Returns the turns that later ones in the same batch replace. A pupil who comes back gets the whole lesson at once. */
  private pastTurns(signals: readonly NumberedSignal[]): Set<NumberedSignal> {
    const past = new Set<NumberedSignal>();
    const next = new Map<ContainerDescription | undefined, Turn>();
    // Runs backwards, so that `next` holds the nearest later turn of the container that is not
    // itself past. Signals without a turn, such as plain ones, are passed over.
    for (let index = signals.length - 1; index >= 0; index--) {
      const signal = signals[index];
      const conf = this.signalContainerMap.get(signal.sig_no);
      const turn = turnOf({ signalType: this.getSignalType(signal.sig_no)!, signal });
      const later = next.get(conf);
      if (turn && later && endsWaitingFor(turn, later)) past.add(signal);
      else if (turn) next.set(conf, turn);
    }
    return past;
  }

  private handleSignal(signal: NumberedSignal, isPast = false): void {
    const conf = this.signalContainerMap.get(signal.sig_no);
    const container = conf && this.registry.getContainerByName(conf.name);
    if (!container) return log.error(`no container for signal ${signal.sig_no}`);
    const signalType = this.getSignalType(signal.sig_no)!;
    const record = { container, signalType, signal, conf, consumeId: this.consumeIds.getNewId(), isPast };
    log.info(`consume name=${conf.name} sig_no=${signal.sig_no} sig_id=${signal.sig_id}`);
    // Plain signals are left out, so one that follows an update does not end that update's
    // retries.
    if (signalType !== Normal) this.currentConsumeMap.set(conf.name, record);
    const turn = turnOf(record);
    if (turn) this.turns.set(conf.name, signal);
    // The hooks hear of the arrival at once, while the container decides when to call `begin` or
    // `drop`. A failing arrival hook is only logged, so `waitsFor` still resolves.
    container.addSignal({
      waitsFor: this.tellHooks((hook) => hook.signalArrived?.(record)),
      turn,
      isPlain: signalType === Normal,
      begin: () => this.begin(record).catch((error: unknown) => log.error('handleSignals', errorJson(error))),
      drop: () => {
        log.info(`${conf.name} has gone on without it, sig_id=${signal.sig_id}`);
        // The hooks also hear of the end of a dropped signal, without a `failure`.
        void this.handleAfterSignalConsume({ container, signalType, signal });
      },
    });
  }

  /** Ends as soon as the container has been asked for its operation. It does not wait for the page's answer. */
  private async begin(record: ConsumeRecord): Promise<void> {
    // The hooks may take long, so the room is checked after them. `carryOut` runs without a pause
    // up to its call on the container, so that call has been made when this method ends.
    if ((await this.handleBeforeSignalConsume(record)) && !this.isOver(record)) void this.carryOut(record);
  }

  private async carryOut(record: ConsumeRecord): Promise<void> {
    const { container, signalType, signal } = record;
    const consumed: Consumed = { container, signalType, signal };
    try {
      await this.handleSignalConsume(record);
    } catch (failure) {
      log.error(ContainerSignalTypeText[signalType], messageOf(failure));
      consumed.failure = failure as ContainerFailure;
    }
    await this.handleAfterSignalConsume(consumed);
  }

  /** Whether the room has ended while the signal waited. */
  private isOver({ container }: ConsumeRecord): boolean {
    // True after `unregisterContainers`, and also when the registry no longer knows this
    // container's id, even if it has another one of the same name.
    return !this.containers.has(container.name) || !this.registry.getContainerById(container.id);
  }

  private withoutExcluded(signals: NumberedSignal[]): NumberedSignal[] {
    try {
      return this.filter._filterMsgIdByInteractId(signals);
    } catch (error) {
      log.error('筛选容器中 不支持的互动 报错', errorJson(error));
      // If the filter fails, the whole batch goes on unfiltered instead of being lost.
      return signals;
    }
  }

  private async tellHooks(tell: (hook: SignalHook) => unknown): Promise<void> {
    // The async arrow turns a hook's immediate throw into a rejection, so one failing hook neither
    // stops the others nor makes this method reject.
    for (const result of await Promise.allSettled(this.hooks.map(async (hook) => tell(hook)))) {
      if (result.status === 'rejected') log.warn('a signal hook has failed', messageOf(result.reason));
    }
  }
}

/**
 * Describes how a signal changes the page of its container. Data of {"tid":5} gives `tid` 5, while
 * a missing, zero or non-numeric `tid` gives null. An update without a `tid` stays on its page and
 * has no turn, but a reset, a close and a bootstrap are turns even without one.
 */
function turnOf({ signalType, signal }: Pick<ConsumeRecord, 'signalType' | 'signal'>): Turn | undefined {
  if (signalType === Normal) return undefined;
  const tid = Number(dataOf(signal).tid) || null;
  if (signalType === Update) return tid ? { isWhole: false, tid } : undefined;
  if (signalType === Reset) return { isWhole: false, tid: null };
  if (signalType === Close) return { isWhole: true, tid: null };
  return signalType === Bootstrap ? { isWhole: true, tid } : undefined;
}

/**
 * A failing upload is only logged, so that it cannot stop the signal's operation.
 */
function upload({ signal, signalType }: ConsumeRecord, step: SignLogCode): void {
  try {
    v2MonitorManage.signLogUpload(signal, step);
  } catch (error) {
    log.error(ContainerSignalTypeText[signalType], errorJson(error));
  }
}
