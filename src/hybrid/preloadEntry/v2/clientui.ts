// Runs in the pages that show toasts and dialogs, before their scripts.
import { IpcRenderUIChannel, IpcRenderUIDialogEvent } from '@/enum/ipc';
import type { PageMessenger } from '../../sharedIPC/messenger';
import type { UIChannel } from '../../sharedIPC/v2/clientUI';

declare const client: PageMessenger;

const channel: UIChannel = {
  dialogEvent: (eventType) => client.send(IpcRenderUIChannel.UICallDialogEvent, eventType),
  dialogEvents: IpcRenderUIDialogEvent,
};
Object.assign(window, { UIChannel: channel });
