import type { LoginSDK } from '../core/LoginSDK';
import type { SdkConfig } from '../core/types';

export interface PanelOptions {
  /** Selector of the element that the panel fills. Without it no panel is built, only the core. */
  el?: string;
  sdkConfig?: SdkConfig;
  /** Names of views in `LoginRowBuilder`, the default view first. Without this list, all that suit the device. */
  viewList?: string[];
  isPc?: boolean;
  /** Begins with the view for a pupil who is signed in. */
  isLogin?: boolean;
  viewDefault?: string;
  tabName?: string;
  /** The phone field takes the focus, and the pupil is signed in as soon as the code has four characters. */
  autoLogin?: boolean;
  /** If false, a click beside an input does not focus it. */
  autoFocus?: boolean;
  /** Builds the panel at once instead of at the "init" event. */
  needCheck?: boolean;
  /** If present, whatever its value, the panel offers to remember the account. */
  remember?: unknown;
}

/** What the panel's buttons do: the methods of `LoginFlow`. */
export type Command = 'login' | 'mLogin' | 'register' | 'reset' | 'logout';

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
