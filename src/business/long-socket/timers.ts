import { time } from '@/service/time';
import { timerMs } from '@/utils/timer';

export interface Clock {
  now(): number;
  serverNow(): number;
  /** Calling the result takes it back. */
  after(ms: number, run: () => void): () => void;
}

export const systemClock: Clock = {
  now: () => Date.now(),
  serverNow: () => time._getNowTimeStamp(),
  after(ms, run) {
    const timer = setTimeout(run, timerMs(ms));
    return () => clearTimeout(timer);
  },
};

/** At most one pending run: arming it again takes the earlier one back. */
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

  /** The next run is armed before this one, which can therefore cancel it. */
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

/** Whether a span has reached its limit; never, when the service has named none. */
export const reaches = (span: number, limit: number | undefined): boolean => span >= (limit ?? Infinity);
