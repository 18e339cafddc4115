// Toasts and dialogs, as pages ask for them and as their own pages get them. All texts may hold markup.

export const UITYPE = { DIALOG: 'DIALOG', TOAST: 'TOAST' } as const;
export type UITYPE = (typeof UITYPE)[keyof typeof UITYPE];

export const MODAL_TYPE = { default: 1, liveMVPShowCommonAlertView: 0, ImgDialog: 2 } as const;

interface Request {
  /** Made up by the page that asks. */
  key?: string;
}

export interface ToastRequest extends Request {
  msg?: string;
  /** With a spinner. */
  loading?: boolean;
  /** Milliseconds. */
  duration?: number;
  /** Whole percents of the window, "20%"; "50%" is the middle. */
  position?: { top?: string; left?: string };
}

export interface DialogSkin {
  positiveBtnColor?: string;
  positiveBtnPressedColor?: string;
  positiveBtnTextColor?: string;
  nativeBtnTextColor?: string;
}

export interface DialogRequest extends Request {
  msg?: string;
  title?: string;
  /** One of `MODAL_TYPE`. */
  type?: number;
  confirmBtn?: { text?: string } | null;
  closeBtn?: { text?: string } | null;
  /** A cross in the corner of a dialog with a picture. */
  rightCloseBtn?: unknown;
  /** Dims the window and keeps the mouse from it, unless it says false. */
  mask?: boolean;
  /** The message is aligned to the left. */
  left?: boolean;
  skin?: DialogSkin | null;
}
