// The health record: what the client knows about the machine and the network. Values from a page replace the client's.
import os from 'node:os';
import { sumBy } from 'lodash-es';
import { isDev } from '@/config/devMode';
import { KRV } from '@/apis';
import { memoryData } from '@/data/memoryData';
import { MemoryKey } from '@/enum/storeKeys';
import { isObject } from '@/utils/kinds';
import { systemHelper } from '../system/os/systemHelper';
import { clientProcesses, ownMemory } from '../system/os/usage';
import type { Values } from './courier';
import { knownMachine } from './tool';

const parsed = (value: unknown): unknown => (typeof value === 'string' ? JSON.parse(value) : value);

/** Pages give the record, or a list that begins with it. Both may be JSON text. */
export function pageRecord(feData: unknown): Values {
  const given = parsed(feData);
  const record = Array.isArray(given) ? parsed(given[0]) : given;
  if (!isObject(record)) throw new Error('no health record');
  return record;
}

/** In bytes. In a development tree, only the main process counts. */
const memoryInUse = async (): Promise<number> =>
  1024 * (isDev ? ownMemory().residentSet : sumBy(await clientProcesses(), 'workingSet'));

async function measure(): Promise<Values> {
  const [cpu, memoryAppUsed, traceRoutes] = await Promise.all([
    systemHelper.getCpuUsage(),
    memoryInUse(),
    systemHelper._tracert(new URL(KRV).hostname),
  ]);
  return {
    cpu,
    memorySystemTotal: os.totalmem(),
    memorySystemAvailable: os.freemem(),
    memoryAppUsed,
    traceRoutes,
  };
}

/** Following the route takes long and starts a program, so records that come meanwhile share one measurement. */
let measuring: Promise<Values> | undefined;

const integer = (value: unknown): number => Number.parseInt(String(value));

export async function healthRecord(ofPage: Values): Promise<Values> {
  const measured = await (measuring ??= measure().finally(() => (measuring = undefined)));
  const known = knownMachine() ?? {};
  const record: Values = {
    ...measured,
    phoneModel: os.hostname(),
    phoneResolution: `${known.ResolutionX ?? 0} * ${known.ResolutionY ?? 0}`,
    systemVersion: known.systemVersion ?? 'Windows10',
    appVersion: known.versionCode ?? '0',
    networkType: 'Wlan',
    networkOperator: known.ip ?? '127.0.0.1',
    pingCdnPktLoss: memoryData.get(MemoryKey.pingCdnPktLoss),
    pingCdnAvgTime: memoryData.get(MemoryKey.pingCdnAvgTime),
    pingHostPktLoss: memoryData.get(MemoryKey.pingHostPktLoss),
    pingHostAvgTime: memoryData.get(MemoryKey.pingHostAvgTime),
    t: String(Date.now()).slice(0, 11),
    ...ofPage,
  };
  return {
    ...record,
    cpu: Number.parseFloat(String(record.cpu)),
    memorySystemTotal: integer(record.memorySystemTotal),
    memorySystemAvailable: integer(record.memorySystemAvailable),
    memoryAppUsed: integer(record.memoryAppUsed),
  };
}
