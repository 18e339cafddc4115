export const DialogType = { liveMVPShowCommonAlertView: 0, default: 1, ImgDialog: 2 } as const;

/** Colours; an empty one leaves the built-in look. */
export interface DialogSkin {
  positiveBtnColor?: string;
  positiveBtnPressedColor?: string;
  positiveBtnTextColor?: string;
  nativeBtnTextColor?: string;
  hasProblemBgColor?: string;
}

export interface DialogButton {
  text?: string;
  /** If it is set, the dialog stays open until this function calls `close`. */
  onClick?: (close: () => void) => void;
}

export type ButtonName = 'confirmBtn' | 'closeBtn' | 'rightCloseBtn';

export interface DialogRequest extends Partial<Record<ButtonName, DialogButton>> {
  title?: string;
  msg?: string;
  /** Aligns the message to the left, in smaller letters. */
  left?: boolean;
  type?: number;
  hasTitleImg?: boolean;
  isInCommonuiBv?: boolean;
  componentName?: string;
  skin?: DialogSkin;
}

export interface ToastRequest {
  msg?: string;
  /** Used if `msg` is missing. */
  text?: string;
  duration?: number;
  /** Dots run behind the text. */
  loading?: boolean;
  /** Lengths with their unit; what is missing is centred. */
  position?: { left?: string | number; top?: string | number };
  /** With false, the toast fills `el`. */
  isInCommonuiBv?: boolean;
  el?: Element;
  componentName?: string;
}

/** A dialog or a toast that is on the page. */
export interface Notice {
  close: () => void;
}
