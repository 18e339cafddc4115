import { setTimeout as pause } from 'node:timers/promises';
import type { Protocol } from 'devtools-protocol';
import type { Pipe } from '../browser/pipe';
import type { Display, Rect } from '../types';
import type { BrowserWindow, WindowState } from './shellDocument';

/** A busy desktop can take many seconds to bring a window back. After this time it is not going to do so any more. */
const RESTORE_MS = 20_000;

/** If nobody has maximised or minimised a window after this time, no window manager runs. */
const ANSWER_MS = 5000;

/** On a desktop that has not answered before, only a window manager that has started since can answer. */
const LATE_ANSWER_MS = 100;

/** What all windows of the client share: the displays, and how the desktop carries out what the browser asks of it. */
export class Desktop {
  /** Nobody maximises or minimises windows, because no window manager runs, as on a kiosk. */
  isBare = false;
  /** Whether a program may bring back its minimised windows. Otherwise hidden windows stay in sight, behind the others. */
  bringsBack = true;

  constructor(
    private readonly pipe: Pipe,
    /** The display on which this place lies. Without a place, the one on which the person works. */
    readonly display: (place?: Rect) => Pick<Display, 'size' | 'workArea'>,
    private readonly answerMs = ANSWER_MS,
  ) {}

  async put({ windowId }: BrowserWindow, bounds: Protocol.Browser.Bounds): Promise<void> {
    // The command fails if the window has closed meanwhile.
    await this.pipe.send('Browser.setWindowBounds', { windowId, bounds }).catch(() => {});
  }

  async boundsOf({ windowId }: BrowserWindow): Promise<Protocol.Browser.Bounds | undefined> {
    const answer = await this.pipe.send('Browser.getWindowBounds', { windowId }).catch(() => null);
    return answer?.bounds;
  }

  /**
   * A desktop takes its time to bring a window back. Until then the browser refuses any other state or size. Returns
   * false if the window still has this state.
   */
  async whenLeft(window: BrowserWindow, state: WindowState, isEnough = () => false, ms = RESTORE_MS): Promise<boolean> {
    const until = performance.now() + ms;
    while ((await this.boundsOf(window))?.windowState === state) {
      if (isEnough()) return true;
      if (performance.now() >= until) return false;
      await pause(5);
    }
    return true;
  }

  /**
   * Has a window maximised, minimised or made full screen. Returns false if nobody has done it. `isEnough` says that the
   * caller has something else to do.
   */
  async change(window: BrowserWindow, state: WindowState, isEnough: () => boolean): Promise<boolean> {
    await this.put(window, { windowState: state });
    // The browser does not wait for the desktop before it calls a window full screen.
    if (state === 'fullscreen') return true;
    const isDone = await this.whenLeft(window, 'normal', isEnough, this.isBare ? LATE_ANSWER_MS : this.answerMs);
    // All other systems have a desktop of their own, which is only slow.
    if (!isEnough()) this.isBare = !isDone && process.platform === 'linux';
    return isDone || !this.isBare;
  }
}
