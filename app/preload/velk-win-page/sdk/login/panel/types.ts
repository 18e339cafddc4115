import type { LoginSDK } from '../core/LoginSDK';
import type { SdkConfig } from '../core/types';

export interface PanelOptions {
  /** Selects the element that receives the panel. Without it there is only the core. */
  el?: string;
  sdkConfig?: SdkConfig;
  /** Of mLogin, Login, Logout, Reset and Register; the first is the default. */
  viewList?: string[];
  isPc?: boolean;
  /** Begins with the view of one who is signed in. */
  isLogin?: boolean;
  viewDefault?: string;
  tabName?: string;
  /** The phone field takes the focus, and the fourth character of the code signs in. */
  autoLogin?: boolean;
  /** False: a click beside an input does not focus it. */
  autoFocus?: boolean;
  /** Builds the markup at once, not at "init". */
  needCheck?: boolean;
  /** Whatever its value, offers to remember the account. */
  remember?: unknown;
}

export type Field = 'phone' | 'password' | 'repeat' | 'randToken' | 'checkInput' | 'idcard';

/** A view's elements by their `data-sdkDom`. */
export type Marked = Partial<
  Record<Field | 'remember', HTMLInputElement> &
    Record<'button' | 'msgCode', HTMLButtonElement> &
    Record<'check' | 'captcha', HTMLElement> & { randomImg: HTMLImageElement }
>;

export interface View {
  el: HTMLElement;
  children: Marked;
}

export type PanelCore = LoginSDK & {
  gotoView(name: string): void;
  /** The views by name, and the tips `warn` and `success`. */
  getDom(): Partial<Record<string, View>>;
};
