import { type DialogRequest, UITYPE } from '@/enum/clientUI';
import { IpcRenderUIChannel, type IpcRenderUIDialogEvent } from '@/enum/ipc';
import type { Sender } from '@/shell';
import { dialogBounds } from './bounds';
import type { RoomWindow } from './hub';
import { Overlay } from './Overlay';

/** Dialogs. None closes itself: its opener hears the clicks and decides. */
export class Dialogs {
  private readonly open = new Map<unknown, { overlay: Overlay; opener: Sender }>();

  /** Answers its id once it is filled. */
  async create(opener: Sender, options: DialogRequest, room: RoomWindow): Promise<number> {
    const { window } = opener;
    if (window.isDestroyed()) throw new Error('the window has closed');
    const request = { ...options, mask: options.mask ?? true };
    const overlay = new Overlay({
      kind: UITYPE.DIALOG,
      window,
      room,
      bounds: dialogBounds(request, window.contentSize()),
      page: request.skin ? 'ui_dialog' : 'ui_dialog_default',
    });
    this.open.set(overlay.id, { overlay, opener });
    overlay.whenEnded(() => this.open.delete(overlay.id));
    const shown = overlay.show('runDialog', request);
    // Without its opener it would cover the room for good.
    overlay.whenEnded(opener.onGone(() => overlay.end()));
    await shown;
    return overlay.id;
  }

  /** False when it is not open. */
  destroy(id: unknown): boolean {
    const dialog = this.open.get(id);
    dialog?.overlay.end();
    return dialog !== undefined;
  }

  /** Pages that are no open dialog are not heard. */
  clicked(pageId: number, button: IpcRenderUIDialogEvent): void {
    this.open.get(pageId)?.opener.reply(IpcRenderUIChannel.UIDialogOnClick, button);
  }
}

export const modal = new Dialogs();
