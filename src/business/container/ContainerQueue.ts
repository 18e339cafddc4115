import { Hooks } from '@/enum/baseContainer';
import { ContainerLog as log } from '@/logger';
import { messageOf } from '@/utils/errors';
import type { ContainerConfig, ContainerFailure, TaskCallbacks } from './types';

export const CONTAINER_TIMEOUT_TIME = 15_000;

export interface HookTask extends TaskCallbacks {
  hook: Hooks;
  /** Sets the page to work. */
  work: () => void;
  /** Goes ahead of the tasks that wait. */
  isUrgent?: boolean;
}

/** To what a signal turns the container: to a page of its interaction, or to an interaction as a whole. */
export interface Turn {
  isWhole: boolean;
  /** The package that is shown then; null when there is none. */
  tid: number | null;
}

/** A signal in its place among the others of its container. */
export interface QueuedSignal {
  /** Settled when all is there that it needs. */
  waitsFor: Promise<unknown>;
  /** None for what belongs to the page that is shown: a stroke, or a step of an exercise. */
  turn: Turn | undefined;
  /** It asks for no hook, so it need not wait until the page has answered the last one. */
  isPlain: boolean;
  /** Ends when the container has been asked for its hook. */
  begin(): Promise<void>;
  /** It was meant for a page that has never come. */
  drop(): void;
}

type Waiting = QueuedSignal & { isReady?: boolean };

const endsWaitingFor = (earlier: Turn, later: Turn): boolean =>
  later.isWhole || (!earlier.isWhole && earlier.tid !== later.tid);

/**
 * All that a container has to do. Hooks run one at a time: each begins when the page has answered the one before, or has
 * let its time pass. Signals begin in the order of their arrival, and behind the hooks that they ask for. What follows a
 * signal whose package is still on its way is meant for the page that it brings, and waits with it, until the teacher
 * has turned to a page that is there.
 */
export class ContainerQueue {
  private readonly hooks: HookTask[] = [];
  private readonly signals: Waiting[] = [];
  private running: { hook: Hooks; end(failure?: ContainerFailure): void } | undefined;
  private isHooked = false;
  private isBeginning = false;
  /** The page has let the time of its last hook pass. */
  private hangs = false;
  private isClosed = false;
  private shown: Turn['tid'] = null;

  /** `leavePage`: what the page has not taken by now was not meant for the next one. */
  constructor(
    private readonly owner: Pick<ContainerConfig, 'name' | 'sourceType'>,
    private readonly leavePage: () => void,
  ) {}

  add(task: HookTask): void {
    this.hooks[task.isUrgent ? 'unshift' : 'push'](task);
    this.next();
  }

  addSignal(signal: QueuedSignal): void {
    const waiting: Waiting = signal;
    this.signals.push(waiting);
    void signal.waitsFor.then(() => this.ready(waiting));
  }

  /** They were meant for an interaction that has been closed before it was opened. */
  dropSignals(): void {
    this.leaveOut(0, this.signals.length);
  }

  /** Ends whichever task is running: the page does not say which one it answers. */
  complete(): void {
    this.hangs = false;
    this.running?.end();
  }

  /** Nobody can answer the running task. What is not there is reset and closed already. */
  abandon(): void {
    const { running } = this;
    if (running?.hook === Hooks.RESET || running?.hook === Hooks.DESTROY) running.end();
    else running?.end(this.failure(running.hook, `${this.owner.name} has no view`));
  }

  /** Every task fails from now on, so that nobody waits for a page that has gone with its room. */
  close(): void {
    this.isClosed = true;
    this.signals.length = 0;
    this.running?.end(this.closed(this.running.hook));
  }

  private ready(signal: Waiting): void {
    signal.isReady = true;
    const at = this.signals.indexOf(signal);
    let from = at;
    for (let index = at - 1; index >= 0 && signal.turn; index--) {
      const { isReady, turn } = this.signals[index];
      if (isReady) continue;
      if (!turn || !endsWaitingFor(turn, signal.turn)) break;
      from = index;
    }
    if (at >= 0) this.leaveOut(from, at);
    this.next();
  }

  private leaveOut(from: number, to: number): void {
    for (const left of this.signals.splice(from, to - from)) left.drop();
  }

  /** Else each signal would cost its time, and the page would lie over the class for all of them. */
  private leaveHangingPage(): void {
    const end = this.signals.findIndex(({ isReady, turn }) => isReady && turn?.isWhole);
    if (end > 0) this.leaveOut(0, end);
  }

  private next(): void {
    if (!this.isHooked && this.hooks.length > 0) void this.run(this.hooks.shift()!);
    if (this.hangs && !this.isHooked) this.leaveHangingPage();
    const [signal] = this.signals;
    if (!signal?.isReady || this.isBeginning || this.hooks.length > 0 || (this.isHooked && !signal.isPlain)) return;
    this.signals.shift();
    void this.begin(signal);
  }

  private async begin(signal: Waiting): Promise<void> {
    this.isBeginning = true;
    if (signal.turn && signal.turn.tid !== this.shown) {
      // Without a page they may be early ones of the interaction that begins now.
      if (this.shown !== null) this.leavePage();
      this.shown = signal.turn.tid;
    }
    await signal.begin();
    this.isBeginning = false;
    this.next();
  }

  private async run(task: HookTask): Promise<void> {
    this.isHooked = true;
    const failure = this.isClosed ? this.closed(task.hook) : await this.outcomeOf(task);
    try {
      if (failure) {
        log.error('CREATE TASK Catch error', failure.message);
        task.onError?.(failure);
      } else task.onComplete?.();
    } catch (error) {
      log.error('a listener of the container has failed', messageOf(error));
    }
    this.isHooked = false;
    this.next();
  }

  private outcomeOf({ hook, work }: HookTask): Promise<ContainerFailure | undefined> {
    return new Promise((resolve) => {
      const timer = setTimeout(() => {
        const message = `容器任务超时 name=${this.owner.name} task=${hook}`;
        console.warn(message);
        this.hangs = true;
        end(this.failure(hook, message, true));
      }, CONTAINER_TIMEOUT_TIME);
      const end = (failure?: ContainerFailure): void => {
        clearTimeout(timer);
        this.running = undefined;
        resolve(failure);
      };
      this.running = { hook, end };
      try {
        work();
      } catch (error) {
        end(this.failure(hook, messageOf(error)));
      }
    });
  }

  private closed(hook: Hooks): ContainerFailure {
    return this.failure(hook, `the container ${this.owner.name} has been dropped`);
  }

  private failure(task: Hooks, message: string, timeout = false): ContainerFailure {
    const { name, sourceType } = this.owner;
    return { timeout, name, task, message, sourceType };
  }
}
