import { once } from 'node:events';
import type { Systeminformation } from 'systeminformation';
import { checkSite, type SiteCheck } from './checkSite';
import { openWorker } from '../openWorker';

export type SystemRecord = Systeminformation.SystemData;
export type CpuSpeedRecord = Systeminformation.CpuCurrentSpeedData;
export type GraphicsRecord = Pick<Systeminformation.GraphicsData, 'controllers'>;
export type NetworkRecord = Systeminformation.NetworkInterfacesData;

export type FacilityQuestion = 'system' | 'cpuCurrentSpeed' | 'graphics' | 'networkInterfaces' | 'uuid';
export type FacilityAnswer = { value: unknown } | { error: string };

/** What is known of the machine's hardware, and whether a web site answers. */
export interface Facility {
  system(): Promise<SystemRecord>;
  cpuCurrentSpeed(): Promise<CpuSpeedRecord>;
  graphics(): Promise<GraphicsRecord>;
  networkInterfaces(): Promise<NetworkRecord[]>;
  uuid(): Promise<Partial<Systeminformation.UuidData>>;
  inetChecksite(url: string): Promise<SiteCheck>;
}

const rank = ({ default: isInUse, internal }: NetworkRecord): number => (isInUse ? 0 : internal ? 2 : 1);

/** Pages look at the first one only, and most systems begin with the machine's own loopback. */
export const inUseFirst = (networks: readonly NetworkRecord[]): NetworkRecord[] =>
  networks.toSorted((one, other) => rank(one) - rank(other));

/** A thread for one question; it keeps no process alive that wants to end. */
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
