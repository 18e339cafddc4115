import type { RuntimeConfig } from '@/config/runtimeTypes';

/** Types of the known values. All others are read as `unknown`. */
export interface MemoryValues {
  AppConfig: RuntimeConfig;
  APP_INFO: Record<string, unknown>;
  KRV_SYS_INFO: Record<string, unknown>;
  AppStarTime: number;
  AppReadyTime: number;
  Time_LaunchShow: number;
  Time_MainShow: number;
  ServerDiffTime: number;
  ntpDiffTime: number;
  uid: string | number;
  tel: string;
  cookie: string;
  isOnline: 'online' | 'offline';
  pcStage: string;
  roomType: number;
  lessonId: string | number;
  courseId: string | number;
  BeforeClassBwUrl: string;
  BeforeClassBwId: number;
  preventSleepId: number;
}

/** Values that are lost when the client ends. Their names are those of `MemoryKey`, or any others. */
export class MemoryData {
  private readonly values = new Map<string, () => unknown>();

  get<Key extends keyof MemoryValues>(key: Key): MemoryValues[Key] | undefined;
  get(key: string): unknown;
  get(key: string): unknown {
    return this.values.get(key)?.();
  }

  set(key: string, value: unknown): void {
    this.values.set(key, () => value);
  }

  /** From now on, the value is worked out whenever somebody reads it, until another one is set. */
  derive(key: string, value: () => unknown): void {
    this.values.set(key, value);
  }
}

export const memoryData = new MemoryData();
