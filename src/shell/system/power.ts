import type { Pipe } from '../browser/pipe';
import { Emitter } from '../events';
import type { HostPower, PowerEvents } from '../types';
import { HiddenDocument } from './hiddenDocument';
import { watchLogind } from './logind';

/** Power and lock events of the system, and the display kept awake during a class. */
export class Power extends Emitter<PowerEvents> implements HostPower {
  private last = 0;
  private readonly blockers = new Set<number>();
  private isLocked = false;
  /** The browser knows how each system and desktop keeps the display awake. */
  private readonly awake: HiddenDocument;
  private readonly lock: HiddenDocument;

  constructor(pipe: Pipe, origin: () => Promise<string>) {
    super();
    this.awake = new HiddenDocument(pipe, 'awake', origin);
    this.lock = new HiddenDocument(pipe, 'lock', origin, (state) => this.screenIs(state));
  }

  /** Only the login service of Linux tells of sleep, too. On other systems the browser tells of the lock. */
  watch(isHeadless: boolean): void {
    if (process.platform === 'linux') watchLogind((event) => this.emit(event), isHeadless);
    else this.lock.want(true);
  }

  preventSleep(): number {
    this.blockers.add(++this.last);
    this.awake.want(true);
    return this.last;
  }

  allowSleep(id: number): void {
    this.blockers.delete(id);
    this.awake.want(this.blockers.size > 0);
  }

  held = (): number[] => [...this.blockers];

  private screenIs(state: string): void {
    const isLocked = state === 'locked';
    if (isLocked === this.isLocked) return;
    this.isLocked = isLocked;
    this.emit(isLocked ? 'lock-screen' : 'unlock-screen');
  }
}
