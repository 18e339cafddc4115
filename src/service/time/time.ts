import { memoryData } from '@/data/memoryData';
import { MemoryKey } from '@/enum/storeKeys';
import { updateNtpDate } from './updateNtpDate';

const syncLimit = 60_000;

/** Tells the school's time, even if the system clock is wrong. */
export class Time {
  private static instance: Time | undefined;
  private lastSyncTime = -Infinity;

  /** `uptime` is the clock for the limit of one minute. It does not jump when the system clock is set. */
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

  /** Learns the school's time from the Date header of an answer, at most once a minute. */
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

  /** Returns the record of the player's time that the room page has sent last. */
  _getNowMediaTime(): Record<string, unknown> {
    return (memoryData.get(MemoryKey.MediaSyncTime) as Record<string, unknown> | undefined) ?? {};
  }

  /** Offered to other modules; the client itself does not call it. */
  _resetTime(): void {}
}

export const time = Time.getInstance();
