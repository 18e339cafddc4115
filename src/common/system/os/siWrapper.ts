import { type CpuSpeedRecord, type Facility, facility, type GraphicsRecord, type SystemRecord } from './facility';
import type { SiteCheck } from './checkSite';

/** Stands for an answer that did not come in time, or not at all. */
export const TIMEOUT = 'timeout';
export const NO_GPU = '获取GPU信息失败';

type Timeout = typeof TIMEOUT;

/**
 * The work's value, or `otherwise` after `ms`. A failure is no answer: unless it comes at once or `failsAtOnce`, the
 * time runs out first.
 */
function within<Value, Otherwise>(
  ms: number,
  work: () => Promise<Value>,
  otherwise: Otherwise,
  failsAtOnce = false,
): Promise<Value | Otherwise> {
  return new Promise((done) => {
    const timer = setTimeout(() => done(otherwise), ms);
    timer.unref();
    const answer = (value: Value | Otherwise): void => {
      clearTimeout(timer);
      done(value);
    };
    try {
      work().then(answer, () => failsAtOnce && answer(otherwise));
    } catch {
      answer(otherwise);
    }
  });
}

/** Questions about the machine that always end in an answer: the record, or a text that says that there is none. */
export class SIWrapper {
  constructor(private readonly source: Facility = facility) {}

  systemInfo(): Promise<SystemRecord | Timeout> {
    return within(15_000, () => this.source.system(), TIMEOUT);
  }

  cpu(): Promise<CpuSpeedRecord | Timeout> {
    return within(10_000, () => this.source.cpuCurrentSpeed(), TIMEOUT);
  }

  graphics(): Promise<GraphicsRecord | typeof NO_GPU> {
    return within(10_000, () => this.source.graphics(), NO_GPU);
  }

  inetChecksite(url: string): Promise<SiteCheck | Timeout> {
    return within(10_000, () => this.source.inetChecksite(url), TIMEOUT, true);
  }
}

export const siWrapper = new SIWrapper();
