import type { DialogRequest } from '@/enum/clientUI';
import { IpcRenderUIChannel, type IpcRenderUIDialogEvent } from '@/enum/ipc';
import type { Rect, Sender } from '@/shell';
import { dialogBounds } from './bounds';
import type { RoomWindow } from './hub';
import { Overlay } from './Overlay';

/** The open dialogs. A dialog does not close itself: the page that opened it gets the clicks and decides. */
export class Dialogs {
  private readonly open = new Map<number, { overlay: Overlay; opener: Sender }>();

  /** Returns the dialog's id as soon as its page is filled. */
  async create(opener: Sender, options: DialogRequest, room: RoomWindow): Promise<number> {
    const { window } = opener;
    if (window.isDestroyed()) throw new Error('the window has closed');
    const request = { ...options, mask: options.mask ?? true };
    const bounds = (): Rect => dialogBounds(request, window.contentSize());
    const overlay = Overlay.load(window, request.skin ? 'ui_dialog' : 'ui_dialog_default');
    this.open.set(overlay.id, { overlay, opener });
    overlay.whenEnded(() => this.open.delete(overlay.id));
    // A page in full screen would hide the dialog.
    window.endPageFullScreen();
    // Without this, the dialog could end up outside of a window that has shrunk, while its mask still covers the room.
    overlay.whenEnded(window.on('resize', () => overlay.place(bounds())));
    const shown = overlay.show(request, bounds(), room);
    // Nobody else would close the dialog, and it would cover the room for good.
    overlay.whenEnded(opener.onGone(() => overlay.end()));
    await shown;
    return overlay.id;
  }

  /** Closes the dialog with this id or request key. Returns false if no such dialog is open. */
  destroy(name: unknown): boolean {
    const dialog = [...this.open.values()].find(({ overlay }) => overlay.isNamed(name));
    dialog?.overlay.end();
    return dialog !== undefined;
  }

  // @offered: the next two. They do nothing: a dialog keeps its content, and follows its window by itself.
  update(): void {}
  updatePosition(): void {}

  /** Passes a click on to the dialog's opener. Clicks from other pages are ignored. */
  clicked(pageId: number, button: IpcRenderUIDialogEvent): void {
    this.open.get(pageId)?.opener.reply(IpcRenderUIChannel.UIDialogOnClick, button);
  }
}

export const modal = new Dialogs();
