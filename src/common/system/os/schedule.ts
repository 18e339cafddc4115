import { SystemInfoLog } from '@/logger';
import { errorJson } from '@/utils/errors';
import { timerMs } from '@/utils/timer';
import { audibleVolume } from './volume';
import { facility } from './facility';

export interface PollOptions {
  /** True begins, false ends. */
  status?: boolean;
  /** Milliseconds before each look. */
  during?: number;
}

const USUAL_MS = 5000;

/**
 * Regular looks at one thing, for one listener at a time: the last start or stop decides, also while a look is under way.
 * A start answers what ends its own looks, and nobody else's.
 */
export function createPoll<Value>(read: () => Promise<Value>) {
  let running: { timer?: NodeJS.Timeout } | undefined;
  const stop = (): void => {
    clearTimeout(running?.timer);
    running = undefined;
  };

  return ({ status, during }: PollOptions, report: (value: Value) => void): (() => void) | undefined => {
    stop();
    if (!status) return undefined;
    const own: typeof running = (running = {});
    const plan = (): void => {
      own.timer = setTimeout(() => void look(), timerMs(Number(during) > 0 ? Number(during) : USUAL_MS)).unref();
    };
    const look = async (): Promise<void> => {
      try {
        const value = await read();
        if (running === own) report(value);
      } catch (error) {
        SystemInfoLog.error('poll', errorJson(error));
      }
      if (running === own) plan();
    };
    plan();
    return () => {
      if (running === own) stop();
    };
  };
}

/** One of each for the whole process. */
export const Schedule = {
  listenNetwork: createPoll(() => facility.networkInterfaces()),
  /** Silent where the system does not tell: pages would warn the pupil of a 0. */
  listenVolume: createPoll(() => audibleVolume()),
};
