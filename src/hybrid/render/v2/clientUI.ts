import { type DialogRequest, MODAL_TYPE, type ToastRequest } from '@/enum/clientUI';
import { IpcRenderUIChannel, IpcRenderUIDialogEvent } from '@/enum/ipc';
import type { PageMessenger } from '../../sharedIPC/messenger';
import { write } from '../pageConsole';
import type { Requests } from './requests';

/** Does nothing before the client has shown what it closes. */
type Close = () => void;

interface Button {
  text?: string;
  /** Decides whether and when the dialog closes; without it the click does. */
  onClick?: (close: Close) => unknown;
}

export interface DialogOptions extends DialogRequest {
  confirmBtn?: Button | null;
  closeBtn?: Button | null;
  rightCloseBtn?: Button | boolean;
  mounted?: (close: Close) => void;
}

const { CloseBtnClick, ConfirmBtnClick, RightCloseBtnClick } = IpcRenderUIDialogEvent;

/** Toasts and dialogs that the client lays over the window. Pages get a handle at once. */
export function createClientUI(client: PageMessenger, { ask }: Requests) {
  const logged = (work: Promise<unknown>): void => void work.catch((error: unknown) => write('clientUI', error));

  function toast(options: string | ToastRequest): { close: Close } {
    let id: number | undefined;
    const request = typeof options === 'string' ? { msg: options } : { ...options };
    logged(ask('UICallToastCreate', request).then((answer) => (id = answer)));
    return { close: () => void (id !== undefined && logged(ask('UICallToastDestroy', id))) };
  }

  function dialog(options: DialogOptions): { close: Close } {
    let open: { id: number; stopHearing: () => void } | undefined;
    const close = (): void => {
      if (!open) return;
      logged(ask('UICallDialogDestroy', open.id));
      open.stopHearing();
      open = undefined;
    };
    // A click names its button alone, so each open dialog of the page takes it for its own.
    const clicked = (name: unknown): void => {
      const buttons = new Map<unknown, unknown>([
        [CloseBtnClick, options.closeBtn],
        [ConfirmBtnClick, options.confirmBtn],
      ]);
      if (options.type === MODAL_TYPE.ImgDialog) buttons.set(RightCloseBtnClick, options.rightCloseBtn);
      if (!open || !buttons.has(name)) return;
      const button = buttons.get(name) as Button | undefined;
      if (button?.onClick) button.onClick(close);
      else close();
    };
    const show = async (): Promise<void> => {
      options.mounted?.(close);
      const id = await ask('UICallDialogCreate', JSON.stringify(options));
      write('dialog callback before');
      // One that never showed must not act on the clicks of later ones.
      if (id) open = { id, stopHearing: client.on(IpcRenderUIChannel.UIDialogOnClick, clicked) };
    };
    logged(show());
    return { close };
  }

  return { toast, dialog };
}
