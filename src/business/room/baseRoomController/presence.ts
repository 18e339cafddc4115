import { PC_STAGE_ENUM } from '@/config/businessConfig';
import { memoryData } from '@/data/memoryData';
import { MemoryKey } from '@/enum/storeKeys';
import { host, type HostWindow } from '@/shell';
import { PCStageSwitch } from '../stage';
import { backToHome, hideHome, showHome, untilDrawn } from './roomWindow';

/** How long a blank or loading room may stay before the home window returns. */
const PATIENCE_MS = 8000;

/** Keeps the display awake. There is one blocker for the whole class, even if it moves to another window. */
export function keepAwake(): void {
  const held = memoryData.get(MemoryKey.preventSleepId);
  if (held !== undefined && host.power.held().includes(held)) return;
  memoryData.set(MemoryKey.preventSleepId, host.power.preventSleep());
}

export function letSleep(): void {
  const blocker = memoryData.get(MemoryKey.preventSleepId);
  if (blocker !== undefined) host.power.allowSleep(blocker);
  memoryData.set(MemoryKey.preventSleepId, undefined);
}

/** Knows whether the pupil is in a room. Meanwhile the home window is hidden. */
export class Presence {
  private isInClass = false;
  private waiting: NodeJS.Timeout | undefined;

  /** A room is on its way. */
  wait(): void {
    clearTimeout(this.waiting);
    this.waiting = setTimeout(showHome, PATIENCE_MS);
  }

  beginClass(): void {
    this.isInClass = true;
    keepAwake();
  }

  /** Hides the home window as soon as the room's page is drawn. Any sooner, the bare desktop would show. */
  async showClass(room: HostWindow): Promise<void> {
    clearTimeout(this.waiting);
    await untilDrawn(room);
    if (this.isInClass && !room.isDestroyed()) hideHome();
  }

  backHome(): void {
    clearTimeout(this.waiting);
    if (!this.isInClass) return;
    this.isInClass = false;
    backToHome();
    void PCStageSwitch(PC_STAGE_ENUM.BEFORE_CLASS);
  }
}
