import { type DialogRequest, MODAL_TYPE, type ToastRequest } from '@/enum/clientUI';
import { IpcRenderUIChannel, IpcRenderUIDialogEvent } from '@/enum/ipc';
import type { PageMessenger } from '../../sharedIPC/messenger';
import { write } from '../pageConsole';
import type { nativeUIMethods } from './methods';
import type { OwnMethods, Requests } from './requests';

/** A toast or dialog that is closed before the client has shown it never appears. */
type Close = () => void;

interface Button {
  text?: string;
  /** Decides whether and when the dialog closes. Without it, a click closes the dialog. */
  onClick?: (close: Close) => unknown;
}

export interface DialogOptions extends DialogRequest {
  confirmBtn?: Button | null;
  closeBtn?: Button | null;
  rightCloseBtn?: Button | boolean;
  mounted?: (close: Close) => void;
}

const { CloseBtnClick, ConfirmBtnClick, RightCloseBtnClick } = IpcRenderUIDialogEvent;

/** With this key a page can close what has no id yet. It is random, since the frames of a page must not share a key. */
const newKey = (): string => String(Math.random());

/** Toasts and dialogs that the client shows over the window. Pages immediately get a handle to close them. */
export function createClientUI(client: PageMessenger, { ask }: Requests) {
  const logged = (work: Promise<unknown>): void => void work.catch((error: unknown) => write('clientUI', error));

  function toast(options: string | ToastRequest): { close: Close } {
    const key = newKey();
    logged(ask('UICallToastCreate', { ...(typeof options === 'string' ? { msg: options } : options), key }));
    return { close: () => logged(ask('UICallToastDestroy', key)) };
  }

  function dialog(options: DialogOptions): { close: Close } {
    const key = newKey();
    let isClosed = false;
    let stopHearing = (): void => {};
    const close = (): void => {
      if (isClosed) return;
      isClosed = true;
      stopHearing();
      logged(ask('UICallDialogDestroy', key));
    };
    // The message names only the button, so every open dialog of the page reacts to it.
    const clicked = (name: unknown): void => {
      const buttons = new Map<unknown, unknown>([
        [CloseBtnClick, options.closeBtn],
        [ConfirmBtnClick, options.confirmBtn],
      ]);
      if (options.type === MODAL_TYPE.ImgDialog) buttons.set(RightCloseBtnClick, options.rightCloseBtn);
      if (!buttons.has(name)) return;
      const button = buttons.get(name) as Button | undefined;
      if (button?.onClick) button.onClick(close);
      else close();
    };
    const show = async (): Promise<void> => {
      options.mounted?.(close);
      if (isClosed) return;
      const id = await ask('UICallDialogCreate', JSON.stringify({ ...options, key }));
      write('dialog callback before');
      // A dialog that was never shown must not react to the clicks of later dialogs.
      if (id && !isClosed) stopHearing = client.on(IpcRenderUIChannel.UIDialogOnClick, clicked);
    };
    logged(show());
    return { close };
  }

  return { toast, dialog } satisfies OwnMethods<typeof nativeUIMethods>;
}
