import { openRoomDialog, showRoomToast } from '@kit/classroom/notices/room';
import type { DialogRequest, Notice } from '@kit/classroom/notices/types';
import { getDialogSkin } from './lesson/skin';

export const $toast = showRoomToast;
export const $dialog = (request: DialogRequest): Notice => openRoomDialog({ ...request, skin: getDialogSkin() });
