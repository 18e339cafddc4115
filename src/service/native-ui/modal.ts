import type { DialogRequest } from '@/enum/clientUI';
import { IpcRenderUIChannel, type IpcRenderUIDialogEvent } from '@/enum/ipc';
import type { Rect, Sender } from '@/shell';
import { dialogBounds } from './bounds';
import type { RoomWindow } from './hub';
import { Overlay } from './Overlay';

/** Dialogs. None closes itself: its opener hears the clicks and decides. */
export class Dialogs {
  private readonly open = new Map<number, { overlay: Overlay; opener: Sender }>();

  /** Answers its id once it is filled. */
  async create(opener: Sender, options: DialogRequest, room: RoomWindow): Promise<number> {
    const { window } = opener;
    if (window.isDestroyed()) throw new Error('the window has closed');
    const request = { ...options, mask: options.mask ?? true };
    const bounds = (): Rect => dialogBounds(request, window.contentSize());
    const overlay = Overlay.load(window, request.skin ? 'ui_dialog' : 'ui_dialog_default');
    this.open.set(overlay.id, { overlay, opener });
    overlay.whenEnded(() => this.open.delete(overlay.id));
    // Beneath a page in full screen nobody would see the question.
    window.endPageFullScreen();
    // Left in its place, it could lie outside a window that has shrunk, and its mask over the whole room.
    overlay.whenEnded(window.on('resize', () => overlay.place(bounds())));
    const shown = overlay.show(request, bounds(), room);
    // Without its opener it would cover the room for good.
    overlay.whenEnded(opener.onGone(() => overlay.end()));
    await shown;
    return overlay.id;
  }

  /** By its id or the key of its request. False when it is not open. */
  destroy(name: unknown): boolean {
    const dialog = [...this.open.values()].find(({ overlay }) => overlay.isNamed(name));
    dialog?.overlay.end();
    return dialog !== undefined;
  }

  /** Pages that are no open dialog are not heard. */
  clicked(pageId: number, button: IpcRenderUIDialogEvent): void {
    this.open.get(pageId)?.opener.reply(IpcRenderUIChannel.UIDialogOnClick, button);
  }
}

export const modal = new Dialogs();
