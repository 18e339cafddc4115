import { IpcRenderUIDialogEvent } from '@/enum/ipc';
import type { Message } from '../contract';

const button = (value: unknown): value is IpcRenderUIDialogEvent =>
  Object.values<unknown>(IpcRenderUIDialogEvent).includes(value);

/** A dialog's page tells which of its buttons was clicked. */
export const dialogEventEntry = { args: [button], from: ['builtin'] } as const satisfies Message;

/** All that the pages of toasts and dialogs have of the client. */
export interface UIChannel {
  dialogEvent(eventType: IpcRenderUIDialogEvent): void;
  dialogEvents: typeof IpcRenderUIDialogEvent;
}
