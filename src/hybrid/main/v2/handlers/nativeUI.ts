import type { DialogRequest, ToastRequest } from '@/enum/clientUI';
import { IpcRenderUIChannel } from '@/enum/ipc';
import { IpcLog } from '@/logger';
import { modal, toast } from '@/service/native-ui';
import { dialogEventEntry } from '../../../sharedIPC/v2/clientUI';
import { onMessage } from '../../serve';
import type { HandlersV2 } from '../types';

/** Returns 0, which is no overlay's id. */
function failed(error: unknown): 0 {
  IpcLog.error('NativeUI', error);
  return 0;
}

/** Toasts and dialogs over the window of the page that asks. */
export const NativeUIFunc = {
  UICallToastCreate: (event, room, request) => toast.create(event, request as ToastRequest, room).catch(failed),
  UICallToastDestroy: (_event, _room, id) => toast.destroy(id),
  UICallDialogCreate(event, room, text) {
    // The page's call fails if the text is not JSON.
    const request = JSON.parse(text as string) as DialogRequest;
    return modal.create(event, request, room).catch(failed);
  },
  UICallDialogDestroy: (_event, _room, id) => modal.destroy(id),
} satisfies Partial<HandlersV2>;

export const relayDialogClicks = (): void =>
  onMessage(IpcRenderUIChannel.UICallDialogEvent, dialogEventEntry, ({ page }, button) =>
    modal.clicked(page.id, button),
  );
