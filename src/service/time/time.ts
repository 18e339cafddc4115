import { memoryData } from '@/data/memoryData';
import { MemoryKey } from '@/enum/storeKeys';
import { uptime } from '@/utils/uptime';
import { updateNtpDate } from './updateNtpDate';

const syncLimit = 60_000;

/** Clocks that are some hours off are common, and do not matter where days are counted. */
const DAY_MS = 86_400_000;

/** Tells the school's time, even if the system clock is wrong. */
export class Time {
  private static instance: Time | undefined;
  private lastSyncTime = -Infinity;
  private confirm!: () => void;
  /**
   * Resolves once an answer of the school has shown that the system clock tells the right day. Wait for this before
   * deleting anything for its age. If the clock is set while the client runs, this does not resolve: what the client has
   * written before can look years old.
   */
  readonly confirmed = new Promise<void>((done) => (this.confirm = done));
  private readonly began: number;

  constructor(
    private readonly networkTime: { _bootstrap(): Promise<void> } = updateNtpDate,
    private readonly clock = uptime,
  ) {
    this.began = Date.now() - clock();
  }

  static getInstance(): Time {
    return (this.instance ??= new Time());
  }

  /** Resolves when the system clock has been checked, which may take minutes. */
  _bootstrap(): Promise<void> {
    return this.networkTime._bootstrap();
  }

  /** Learns the school's time from the Date header of an answer, at most once a minute. */
  _syncServerTime(date: string | undefined): void {
    const [serverTime, now] = [Date.parse(date ?? ''), this.clock()];
    if (Number.isNaN(serverTime) || now - this.lastSyncTime < syncLimit) return;
    this.lastSyncTime = now;
    // The system clock may be set at any moment, also by the client. The school's time must not jump with it.
    const schoolTime = (): number => serverTime + Math.round(this.clock() - now);
    memoryData.derive(MemoryKey.ServerDiffTime, () => schoolTime() - Date.now());
    const began = Date.now() - now;
    if (Math.max(Math.abs(serverTime - Date.now()), Math.abs(began - this.began)) < DAY_MS) this.confirm();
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

  /** @offered */
  _resetTime(): void {}
}

export const time = Time.getInstance();
