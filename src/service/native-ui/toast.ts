import type { ToastRequest } from '@/enum/clientUI';
import type { HostWindow, Sender } from '@/shell';
import { timerMs } from '@/utils/timer';
import { toastBounds } from './bounds';
import type { RoomWindow } from './hub';
import { Overlay } from './Overlay';

const USUAL_MS = 2000;
/** What has just been shown gets its picture first. */
const SPARE_AFTER_MS = 300;

/** Short notices: one at a time, in whichever window. */
export class Toasts {
  private shown: Overlay | undefined;
  private readonly spares = new WeakMap<HostWindow, Overlay>();

  /** Loads the window's next toast ahead, out of sight: nearly all of a toast's time goes into starting its page. */
  prepare(window: HostWindow): void {
    setTimeout(() => {
      if (window.isDestroyed() || this.spares.has(window)) return;
      const spare = Overlay.load(window, 'ui_toaster');
      this.spares.set(window, spare);
      spare.whenEnded(() => this.spares.get(window) === spare && this.spares.delete(window));
    }, SPARE_AFTER_MS).unref();
  }

  /** Answers its id once it is filled. Fails when the next one comes before that. */
  async create({ window }: Sender, request: ToastRequest, room: RoomWindow): Promise<number> {
    if (window.isDestroyed()) throw new Error('the window has closed');
    const bounds = toastBounds(request, window.contentSize());
    this.shown?.end();
    const overlay = (this.shown = this.spares.get(window) ?? Overlay.load(window, 'ui_toaster'));
    this.spares.delete(window);
    overlay.whenEnded(() => (this.shown = undefined));
    await overlay.show(request, bounds, room);
    this.prepare(window);
    const timer = setTimeout(() => overlay.end(), timerMs(request.duration ?? USUAL_MS));
    overlay.whenEnded(() => clearTimeout(timer));
    return overlay.id;
  }

  /** By its id or the key of its request. False when it is not open. */
  destroy(name: unknown): boolean {
    if (!this.shown?.isNamed(name)) return false;
    this.shown.end();
    return true;
  }
}

export const toast = new Toasts();
