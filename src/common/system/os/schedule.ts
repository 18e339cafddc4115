import { SystemInfoLog } from '@/logger';
import { errorJson } from '@/utils/errors';
import { timerMs } from '@/utils/timer';
import { audibleVolume } from './volume';
import { facility } from './facility';

export interface PollOptions {
  /** True starts the looks, false stops them. */
  status?: boolean;
  /** Milliseconds before each look. */
  during?: number;
}

const USUAL_MS = 5000;

/**
 * Makes a function that starts and stops regular looks at one thing, for one listener at a time. A new start ends the
 * looks of the one before. Each start returns a function that ends its own looks only.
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

/** The whole process shares these two. */
export const Schedule = {
  listenNetwork: createPoll(() => facility.networkInterfaces()),
  /** Reports nothing where the system does not tell the volume, because pages warn the pupil of a 0. */
  listenVolume: createPoll(() => audibleVolume()),
};
