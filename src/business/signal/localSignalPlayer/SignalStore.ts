import { readFileSync } from 'node:fs';
import { LocalSignalLog as log } from '@/logger';
import { errorJson } from '@/utils/errors';
import { isObject } from '@/utils/kinds';
import { dataOf } from '../common/signalData';
import type { SignalRecord, TimedSignal } from '../types';

/** The name of the signal file in the package of a recorded or AI lesson. */
export const SIGNAL_FILE = 'merge_signal.txt';

export const SignalStoreDataMode = { time: 'time', interactID: 'interactID' } as const;
export type SignalStoreDataMode = (typeof SignalStoreDataMode)[keyof typeof SignalStoreDataMode];

export const SignalV3Type = { SINGLE: 0, ARRAY: 1 } as const;

/** A line in a file of version 2 or 3. */
interface Line extends SignalRecord {
  signal_type?: number;
  signal_data?: SignalRecord;
  signal_list?: SignalRecord[];
}

/**
 * The recorded signals of a lesson, found by their time or by their interaction. If two signals have the same key, the
 * later one replaces the earlier.
 */
export class SignalStore {
  signalVersion = 1;
  private readonly signals = new Map<number, SignalRecord>();
  /** Stays empty if any part of the file cannot be read. */
  private timeList: number[] = [];

  constructor(private readonly dataMode: SignalStoreDataMode = SignalStoreDataMode.time) {}

  /** Returns a store that has nothing to play if the file is missing or broken. */
  static read(filePath: string, dataMode?: SignalStoreDataMode): SignalStore {
    const store = new SignalStore(dataMode);
    try {
      store.parse(readFileSync(filePath, 'utf8'));
    } catch (error) {
      log.error('解析本地信令出错：', errorJson(error));
    }
    return store;
  }

  /** The latest time of all signals, wherever it stands in the file. Without signals it is 0. */
  get endTime(): number {
    return this.timeList.reduce((latest, time) => Math.max(latest, time), 0);
  }

  /** Returns the signals from `st` up to, but not including, `et`. */
  getSignalsByTimeRange(st: number, et: number): SignalRecord[] {
    return this.valuesOf(this.timeList.filter((time) => st <= time && time < et));
  }

  /** @offered */
  getRecoverSignalsByTime(et: number): SignalRecord[] {
    return this.valuesOf(this.timeList.filter((time) => time <= et));
  }

  getSignalByInteractID(id: unknown): SignalRecord | null | undefined {
    return this.dataMode === SignalStoreDataMode.interactID ? this.signals.get(Number(id)) : null;
  }

  getAllSignals(): TimedSignal[] {
    return this.timeList.map((startTime) => ({ startTime, data: this.signals.get(startTime)! }));
  }

  /** Returns the signals in the form that they have in the file. */
  getAllOriginSignals(): object[] {
    const all = this.getAllSignals();
    if (this.signalVersion === 3) return all.map(({ data }) => data);
    if (this.signalVersion === 2)
      return all.map(({ startTime, data }) => ({ time_produce: startTime, signal_data: data }));
    return all;
  }

  clear(): void {
    this.signals.clear();
    this.timeList = [];
  }

  private valuesOf(keys: number[]): SignalRecord[] {
    return keys.map((key) => this.signals.get(key)!);
  }

  private parse(text: string): void {
    const lines = text.trim().split('\n');
    log.info('本地信令版本', lines[0]);
    const version = versionOf(lines[0]);
    if (version === 1) for (const line of lines) this.addPlainLine(line);
    if (version === 2 || version === 3)
      for (const line of lines.slice(1)) this.addLine(JSON.parse(line) as Line, version);
    this.signalVersion = version;
    this.timeList = [...this.signals.keys()];
  }

  private addPlainLine(line: string): void {
    const [, time, json] = /^(\d+)\s[^{]*(\{.*\})/s.exec(line) ?? [];
    if (!json) throw new Error(`no time and signal in "${line.slice(0, 100)}"`);
    this.signals.set(Number(time), JSON.parse(json) as SignalRecord);
  }

  private addLine(line: Line, version: 2 | 3): void {
    if (version === 3 && this.dataMode === SignalStoreDataMode.interactID) {
      const signals = line.signal_type === SignalV3Type.ARRAY ? line.signal_list : [line.signal_data];
      for (const signal of signals ?? []) this.addInteraction(signal);
      return;
    }
    const value = version === 3 ? line : line.signal_data;
    if (isObject(value)) this.signals.set(Number(line.time_produce), value);
    else log.warn('a line without a signal at', line.time_produce);
  }

  private addInteraction(signal: SignalRecord | undefined): void {
    const id = signal && dataOf(signal).interactId;
    if (id) this.signals.set(id as number, signal);
    else log.info('v3 信令数据中没有interact_id字段');
  }
}

/** A file of version 1 has no line for its version: it begins with the first signal. */
function versionOf(firstLine: string): number {
  try {
    return Number((JSON.parse(firstLine) as { version?: unknown }).version) || 1;
  } catch {
    log.info('解析本地信令版本号出错：', firstLine);
    return 1;
  }
}
