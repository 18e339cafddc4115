import { $Dialog } from '../widgets/dialog';
import { isOfEarlierLogin, logoutSession } from './session';

let dialog: $Dialog | undefined;

/** Tells the pupil that the account was signed in elsewhere. Either button signs out. */
export function relogin(): void {
  if (dialog) return;
  dialog = new $Dialog({
    mainContent: '提示',
    subContent: '你的账号已在别处登录，请重新登录',
    type: 1,
    hasCloseBtn: false,
    onBtn: ['取消', '重新登录'].map((text) => ({ text, fn: () => reloginForShortTime() })),
  });
  dialog.show();
}

/**
 * Signs out at once, without a message. `askedAt` is the time of the refused request: if it was made before the present
 * login, nothing happens.
 */
export function reloginForShortTime(askedAt = Infinity): void {
  if (isOfEarlierLogin(askedAt)) return;
  void logoutSession();
  dialog?.hide();
  dialog = undefined;
}
