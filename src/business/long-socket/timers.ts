import { time } from '@/service/time';
import { timerMs } from '@/utils/timer';
import { uptime } from '@/utils/uptime';

export interface Clock {
  /** The time of day, for records. It jumps when somebody sets the machine's clock. */
  now(): number;
  /** For spans. It never jumps, and goes on while the machine sleeps. */
  uptime(): number;
  serverNow(): number;
  /** Returns a function that cancels the run. */
  after(ms: number, run: () => void): () => void;
}

export const systemClock: Clock = {
  now: () => Date.now(),
  uptime,
  serverNow: () => time._getNowTimeStamp(),
  after(ms, run) {
    const timer = setTimeout(run, timerMs(ms));
    return () => clearTimeout(timer);
  },
};

/** Has at most one pending run. Arming the timer again cancels the earlier run. */
export class Timer {
  private cancelPending?: () => void;

  constructor(private readonly clock: Pick<Clock, 'after'>) {}

  get isArmed(): boolean {
    return this.cancelPending !== undefined;
  }

  once(ms: number, run: () => void): void {
    this.cancel();
    this.cancelPending = this.clock.after(ms, () => {
      this.cancelPending = undefined;
      run();
    });
  }

  /** The next run is armed before `run` is called, so `run` can cancel it. */
  every(ms: number, run: () => void): void {
    this.once(ms, () => {
      this.every(ms, run);
      run();
    });
  }

  cancel(): void {
    this.cancelPending?.();
    this.cancelPending = undefined;
  }
}

/** Returns whether a span has reached its limit. Without a limit from the service it never does. */
export const reaches = (span: number, limit: number | undefined): boolean => span >= (limit ?? Infinity);
