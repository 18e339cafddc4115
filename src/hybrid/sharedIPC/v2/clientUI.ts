import { IpcRenderUIDialogEvent } from '@/enum/ipc';
import type { Message } from '../contract';

const button = (value: unknown): value is IpcRenderUIDialogEvent =>
  Object.values<unknown>(IpcRenderUIDialogEvent).includes(value);

/** The message with which a dialog's page reports a clicked button. */
export const dialogEventEntry = { args: [button], from: ['builtin'] } as const satisfies Message;

/** Everything that the pages of toasts and dialogs get from the client. */
export interface UIChannel {
  dialogEvent(eventType: IpcRenderUIDialogEvent): void;
  dialogEvents: typeof IpcRenderUIDialogEvent;
}
