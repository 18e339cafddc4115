import { memoryData } from '@/data/memoryData';
import { MemoryKey } from '@/enum/storeKeys';
import { updateNtpDate } from './updateNtpDate';

const syncLimit = 60_000;

/** The school's time, whatever the system clock says. */
export class Time {
  private static instance: Time | undefined;
  private lastSyncTime = -Infinity;

  /** The clock of the limit never jumps: the system clock may be set meanwhile. */
  constructor(
    private readonly networkTime: { _bootstrap(): Promise<void> } = updateNtpDate,
    private readonly uptime = () => performance.now(),
  ) {}

  static getInstance(): Time {
    return (this.instance ??= new Time());
  }

  _bootstrap(): void {
    void this.networkTime._bootstrap();
  }

  /** Learns from an answer's Date header; once a minute is enough. */
  _syncServerTime(date: string | undefined): void {
    const serverTime = Date.parse(date ?? '');
    if (Number.isNaN(serverTime) || this.uptime() - this.lastSyncTime < syncLimit) return;
    this.lastSyncTime = this.uptime();
    memoryData.set(MemoryKey.ServerDiffTime, serverTime - Date.now());
  }

  _getNowTimeStamp(): number {
    return Date.now() + (memoryData.get(MemoryKey.ServerDiffTime) ?? 0);
  }

  _syncMediaTime(record: unknown): void {
    memoryData.set(MemoryKey.MediaSyncTime, record);
  }

  /** The player's record of its time, as the room page sent it. */
  _getNowMediaTime(): Record<string, unknown> {
    return (memoryData.get(MemoryKey.MediaSyncTime) as Record<string, unknown> | undefined) ?? {};
  }

  /** Offered to other modules; the client itself does not call it. */
  _resetTime(): void {}
}

export const time = Time.getInstance();
