import { once } from 'node:events';
import type * as si from 'systeminformation';
import { checkSite, type SiteCheck } from './probes';
import { openWorker } from '../openWorker';

type AnswerOf<Question extends FacilityQuestion> = Awaited<ReturnType<(typeof si)[Question]>>;
export type SystemRecord = AnswerOf<'system'>;
export type CpuSpeedRecord = AnswerOf<'cpuCurrentSpeed'>;
export type GraphicsRecord = Pick<AnswerOf<'graphics'>, 'controllers'>;
export type NetworkRecord = AnswerOf<'networkInterfaces'>[number];

export type FacilityQuestion = 'system' | 'cpuCurrentSpeed' | 'graphics' | 'networkInterfaces' | 'uuid';
export type FacilityAnswer = { value: unknown } | { error: string };

/** What is known of the machine's hardware, and whether a web site answers. */
export interface Facility {
  system(): Promise<SystemRecord>;
  cpuCurrentSpeed(): Promise<CpuSpeedRecord>;
  graphics(): Promise<GraphicsRecord>;
  /** The network in use comes first: pages look at the first only. */
  networkInterfaces(): Promise<NetworkRecord[]>;
  uuid(): Promise<Partial<AnswerOf<'uuid'>>>;
  inetChecksite(url: string): Promise<SiteCheck>;
}

const rank = ({ default: isInUse, internal }: NetworkRecord): number => (isInUse ? 0 : internal ? 2 : 1);

/** Most systems begin their list with the machine's own loopback. */
export const inUseFirst = (networks: readonly NetworkRecord[]): NetworkRecord[] =>
  networks.toSorted((one, other) => rank(one) - rank(other));

/** Asks one question in a thread of its own, which does not keep the process from ending. */
async function ask<Value>(question: FacilityQuestion): Promise<Value> {
  const worker = openWorker('common/system/os/facility');
  worker.unref();
  try {
    const answer = once(worker, 'message');
    worker.postMessage(question);
    const [result] = (await answer) as [FacilityAnswer];
    if ('error' in result) throw new Error(result.error);
    return result.value as Value;
  } finally {
    void worker.terminate();
  }
}

export const facility: Facility = {
  system: () => ask('system'),
  cpuCurrentSpeed: () => ask('cpuCurrentSpeed'),
  graphics: () => ask('graphics'),
  networkInterfaces: async () => inUseFirst(await ask('networkInterfaces')),
  uuid: () => ask('uuid'),
  inetChecksite: checkSite,
};

/** The models of the graphics adapters as one text. */
export async function adapterNames(source: Pick<Facility, 'graphics'> = facility): Promise<string> {
  const { controllers = [] } = await source.graphics();
  return controllers.map(({ model }) => model).join(' / ');
}

/** Stands for an answer that did not come in time, or not at all. */
export const TIMEOUT = 'timeout';
export const NO_GPU = '获取GPU信息失败';

type Timeout = typeof TIMEOUT;

/**
 * Returns the work's value, or `otherwise` when the value has not come after `ms`. When the work fails, `otherwise`
 * comes after `ms` too; it comes at once when the work throws before it begins to wait, and with `failsAtOnce`.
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

/** Asks the facility, and always returns in time: with the record, or with a text that says that there is none. */
export class SIWrapper {
  constructor(private readonly source: Facility = facility) {}

  systemInfo(): Promise<SystemRecord | Timeout> {
    return within(15_000, () => this.source.system(), TIMEOUT);
  }

  graphics(): Promise<GraphicsRecord | typeof NO_GPU> {
    return within(10_000, () => this.source.graphics(), NO_GPU);
  }

  // @offered: the next two.

  cpu(): Promise<CpuSpeedRecord | Timeout> {
    return within(10_000, () => this.source.cpuCurrentSpeed(), TIMEOUT);
  }

  inetChecksite(url: string): Promise<SiteCheck | Timeout> {
    return within(10_000, () => this.source.inetChecksite(url), TIMEOUT, true);
  }
}

export const siWrapper = new SIWrapper();
