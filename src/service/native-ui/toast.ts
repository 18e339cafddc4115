import { TOAST_MS, type ToastRequest } from '@/enum/clientUI';
import type { HostWindow, Sender } from '@/shell';
import { timerMs } from '@/utils/timer';
import { toastBounds } from './bounds';
import type { RoomWindow } from './hub';
import { Overlay } from './Overlay';

/** The next toast is loaded only after this time, so that it does not delay what has just been shown. */
const SPARE_AFTER_MS = 300;

/** Short notices. Only one is shown at a time, in all windows together. */
export class Toasts {
  private shown: Overlay | undefined;
  private readonly spares = new WeakMap<HostWindow, Overlay>();

  /** Loads the window's next toast in advance and out of sight, because starting its page takes nearly all the time. */
  prepare(window: HostWindow): void {
    setTimeout(() => {
      if (window.isDestroyed() || this.spares.has(window)) return;
      const spare = Overlay.load(window, 'ui_toaster');
      this.spares.set(window, spare);
      spare.whenEnded(() => this.spares.get(window) === spare && this.spares.delete(window));
    }, SPARE_AFTER_MS).unref();
  }

  /** Returns the toast's id as soon as its page is filled. Rejects if the next toast replaces it before that. */
  async create({ window }: Sender, request: ToastRequest, room: RoomWindow): Promise<number> {
    if (window.isDestroyed()) throw new Error('the window has closed');
    const bounds = toastBounds(request, window.contentSize());
    this.shown?.end();
    const overlay = (this.shown = this.spares.get(window) ?? Overlay.load(window, 'ui_toaster'));
    this.spares.delete(window);
    overlay.whenEnded(() => (this.shown = undefined));
    await overlay.show(request, bounds, room);
    this.prepare(window);
    const timer = setTimeout(() => overlay.end(), timerMs(request.duration ?? TOAST_MS));
    overlay.whenEnded(() => clearTimeout(timer));
    return overlay.id;
  }

  /** Closes the toast with this id or request key. Returns false if it is not shown. */
  destroy(name: unknown): boolean {
    if (!this.shown?.isNamed(name)) return false;
    this.shown.end();
    return true;
  }
}

export const toast = new Toasts();
