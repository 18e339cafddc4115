import { Hooks } from '@/enum/baseContainer';
import { ContainerLog as log } from '@/logger';
import { messageOf } from '@/utils/errors';
import type { ContainerConfig, ContainerFailure, TaskCallbacks } from './types';

export const CONTAINER_TIMEOUT_TIME = 15_000;

export interface HookTask extends TaskCallbacks {
  hook: Hooks;
  /** Asks the page to carry out the hook. */
  work: () => void;
  /** An urgent task runs before all waiting tasks. */
  isUrgent?: boolean;
}

/** The change that a signal makes to what a container shows. */
export interface Turn {
  /** True if the signal opens or closes a whole interaction, false if it turns to a page of one. */
  isWhole: boolean;
  /** The package that is shown after the signal; null if there is none. */
  tid: number | null;
}

/** A signal that waits for its turn in a container. */
export interface QueuedSignal {
  /** Settles when everything that the signal needs has arrived. */
  waitsFor: Promise<unknown>;
  /** Undefined if the signal belongs to the page that is already shown: a stroke, or a step of an exercise. */
  turn: Turn | undefined;
  /** A plain signal asks for no hook, and therefore does not wait until the page has answered the last one. */
  isPlain: boolean;
  /** Ends when the container has been asked for the hook that belongs to the signal. */
  begin(): Promise<void>;
  /** Called instead of `begin` if the signal is left out. */
  drop(): void;
}

type Waiting = QueuedSignal & { isReady?: boolean };

/** Returns whether nobody needs the package of the earlier turn any more once the later one can be shown. */
export const endsWaitingFor = (earlier: Turn, later: Turn): boolean =>
  later.isWhole || (!earlier.isWhole && earlier.tid !== later.tid);

/**
 * The hooks and signals that wait in a container. Hooks run one at a time: each begins when the page has answered the
 * previous one, or when that has timed out. Signals begin in the order of their arrival, after the hooks of the signals
 * before them.
 *
 * If the package of a signal is still on its way, the signals after it wait too, because they are meant for the page
 * that it opens. The waiting ends when the teacher turns to a page whose package is there.
 */
export class ContainerQueue {
  /** The package that is shown since the last turn; null if there is none. */
  shown: Turn['tid'] = null;

  private readonly hooks: HookTask[] = [];
  private readonly signals: Waiting[] = [];
  private running: { hook: Hooks; end(failure?: ContainerFailure): void } | undefined;
  private isHooked = false;
  private isBeginning = false;
  /** The page has not answered its last hook in time. */
  private hangs = false;
  private isClosed = false;

  /** `leavePage` drops the signals that the page has not taken yet, because they are not meant for the next page. */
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

  /** Leaves out all waiting signals, because their interaction has been closed before it could open. */
  dropSignals(): void {
    this.leaveOut(0, this.signals.length);
  }

  /** Ends the running task, whichever hook the page names in its answer. */
  complete(): void {
    this.hangs = false;
    this.running?.end();
  }

  /** Ends the running task, because no page can answer it. Without a page, a reset or a close counts as done. */
  abandon(): void {
    const { running } = this;
    if (running?.hook === Hooks.RESET || running?.hook === Hooks.DESTROY) running.end();
    else running?.end(this.failure(running.hook, `${this.owner.name} has no view`));
  }

  /** From now on every task fails, so that nobody waits for a page that has closed with its room. */
  close(): void {
    this.isClosed = true;
    this.signals.length = 0;
    this.running?.end(this.closed(this.running.hook));
  }

  /**
   * If the signal turns to another page, nobody needs the packages any more for which earlier page turns still wait.
   * Those turns are left out, with all signals between them and this one.
   */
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

  /**
   * Skips to the next signal that opens or closes an interaction. Otherwise each signal before it would time out, and
   * the page that hangs would cover the class all that time.
   */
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
      // If nothing was shown, the held signals may be early ones of the interaction that begins now.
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
