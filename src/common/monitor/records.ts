import { MonitorLog } from '@/logger';
import { redact } from '@/logger/redact';

/** One report to the school's services, as its sender was told it. */
export interface MonitorRecord {
  /** "UpLoad.startDetection" */
  call: string;
  values: readonly unknown[];
}

const most = 500;
const latest: MonitorRecord[] = [];

/** The latest reports of this run, the oldest first. */
export const latestRecords = (): readonly MonitorRecord[] => latest;

/** Keeps a report and says it in the log. Reports are sent from here once their services have their senders. */
export function keepRecord(call: string, ...values: unknown[]): void {
  const record = { call, values: values.map((value) => redact(value)) };
  latest.push(record);
  if (latest.length > most) latest.shift();
  MonitorLog.debug(call, ...record.values);
}
