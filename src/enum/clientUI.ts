// Requests for toasts and dialogs. The page that shows them gets the request as it is. All texts may contain markup.

export const UITYPE = { DIALOG: 'DIALOG', TOAST: 'TOAST' } as const;
export type UITYPE = (typeof UITYPE)[keyof typeof UITYPE];

export const MODAL_TYPE = { default: 1, liveMVPShowCommonAlertView: 0, ImgDialog: 2 } as const;

/** How many milliseconds a toast stays if its request does not say it. */
export const TOAST_MS = 2000;

interface Request {
  /** Chosen by the page that asks. It can close the toast or dialog by this key. */
  key?: string;
}

export interface ToastRequest extends Request {
  msg?: string;
  /** Shows a spinner. */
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
  /** Dims the window and keeps clicks from it. Only `false` turns this off. */
  mask?: boolean;
  /** The message is aligned to the left. */
  left?: boolean;
  skin?: DialogSkin | null;
}
