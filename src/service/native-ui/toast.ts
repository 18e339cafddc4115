import { TOAST_MS, type ToastRequest } from '@/enum/clientUI';
import type { Sender } from '@/shell';
import { timerMs } from '@/utils/timer';
import { toastBounds } from './bounds';
import type { RoomWindow } from './hub';
import { Overlay } from './Overlay';

/** Short notices. Only one is shown at a time, in all windows together. */
export class Toasts {
  private shown: Overlay | undefined;

  /** Returns the toast's id as soon as its page is filled. Rejects if the next toast replaces it before that. */
  async create({ window }: Sender, request: ToastRequest, room: RoomWindow): Promise<number> {
    if (window.isDestroyed()) throw new Error('the window has closed');
    const bounds = toastBounds(request, window.contentSize());
    this.shown?.end();
    const overlay = (this.shown = Overlay.load(window, 'ui_toaster'));
    overlay.whenEnded(() => (this.shown = undefined));
    await overlay.show(request, bounds, room);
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
