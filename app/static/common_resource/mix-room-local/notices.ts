import { openRoomDialog, showRoomToast } from '@kit/classroom/notices/room';
import type { DialogRequest, Notice, ToastRequest } from '@kit/classroom/notices/types';
import { getDialogSkin } from './lesson/skin';

let toast: Notice | undefined;

/** Shows a toast in place of the last one. */
export function $toast(request: string | ToastRequest): void {
  toast?.close();
  toast = showRoomToast(request);
}

export const $dialog = (request: DialogRequest): Notice => openRoomDialog({ ...request, skin: getDialogSkin() });
