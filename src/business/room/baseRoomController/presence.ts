import { PC_STAGE_ENUM } from '@/config/businessConfig';
import { memoryData } from '@/data/memoryData';
import { MemoryKey } from '@/enum/storeKeys';
import { host, type HostWindow } from '@/shell';
import { sleep } from '@/utils/timer';
import { PCStageSwitch } from '../stage';
import { backToHome, hideHome, showHome } from './roomWindow';

/** So long the pupil looks at nothing, or at a room without a picture, before the home window comes back. */
const PATIENCE_MS = 8000;

/** A desktop that has not shown the room by then is not worth waiting for. */
const LONGEST_CHANGE_MS = 1000;

/** One blocker serves the whole class, however many windows it takes. */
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

/** Where the pupil is: before the home window, or in a class, for which it is hidden and the display kept awake. */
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

  /** The room comes into sight. The home window stays until the room's page is drawn, or the bare desktop would show. */
  async showClass(room: HostWindow): Promise<void> {
    clearTimeout(this.waiting);
    const drawn = room.page.run('new Promise((done) => requestAnimationFrame(() => done()))').catch(() => undefined);
    await Promise.race([drawn, sleep(LONGEST_CHANGE_MS)]);
    if (this.isInClass && !room.isDestroyed()) hideHome();
  }

  backHome(): void {
    clearTimeout(this.waiting);
    if (!this.isInClass) return;
    this.isInClass = false;
    backToHome();
    letSleep();
    void PCStageSwitch(PC_STAGE_ENUM.BEFORE_CLASS);
  }
}
