import { type DialogRequest, MODAL_TYPE, type ToastRequest } from '@/enum/clientUI';
import { IpcRenderUIChannel, IpcRenderUIDialogEvent } from '@/enum/ipc';
import type { PageMessenger } from '../../sharedIPC/messenger';
import { write } from '../pageConsole';
import type { nativeUIMethods } from './methods';
import type { OwnMethods, Requests } from './requests';

/** What it closes before the client has shown it never appears. */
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

/** By it a page closes what has no id yet. Frames of a page share its number, so that would not tell them apart. */
const newKey = (): string => String(Math.random());

/** Toasts and dialogs that the client lays over the window. Pages get a handle at once. */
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
    // A click names its button alone, so each open dialog of the page takes it for its own.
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
      // One that never showed must not act on the clicks of later ones.
      if (id && !isClosed) stopHearing = client.on(IpcRenderUIChannel.UIDialogOnClick, clicked);
    };
    logged(show());
    return { close };
  }

  return { toast, dialog } satisfies OwnMethods<typeof nativeUIMethods>;
}
