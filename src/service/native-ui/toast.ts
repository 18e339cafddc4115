import { type ToastRequest, UITYPE } from '@/enum/clientUI';
import type { Sender } from '@/shell';
import { toastBounds } from './bounds';
import type { RoomWindow } from './hub';
import { Overlay } from './Overlay';

const USUAL_MS = 2000;
/** Timers take a longer time for none at all. */
const LONGEST_MS = 2 ** 31 - 1;

/** Short notices: one at a time, in whichever window. */
export class Toasts {
  private shown: Overlay | undefined;

  /** Answers its id once it is filled. Fails when the next one comes before that. */
  async create({ window }: Sender, request: ToastRequest, room: RoomWindow): Promise<number> {
    if (window.isDestroyed()) throw new Error('the window has closed');
    const bounds = toastBounds(request, window.contentSize());
    this.shown?.end();
    const overlay = (this.shown = new Overlay({ kind: UITYPE.TOAST, window, room, bounds, page: 'ui_toaster' }));
    overlay.whenEnded(() => (this.shown = undefined));
    await overlay.show('runToast', request);
    const timer = setTimeout(() => overlay.end(), Math.min(request.duration ?? USUAL_MS, LONGEST_MS));
    overlay.whenEnded(() => clearTimeout(timer));
    return overlay.id;
  }

  /** False when it is not open. */
  destroy(id: unknown): boolean {
    if (!this.shown || this.shown.id !== id) return false;
    this.shown.end();
    return true;
  }
}

export const toast = new Toasts();
