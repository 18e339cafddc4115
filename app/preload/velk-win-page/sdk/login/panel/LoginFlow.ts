// The submissions: sign in by password or by code, register, set a new password, sign out.
import type { Operation } from '../core/LoginSDK';
import { beacons, loginStat } from '../core/LoginStat';
import type { Fields, LoginResult } from '../core/types';
import { settings } from '../settings';
import { type LoginCaptchas, Spam } from './LoginCaptchas';
import { type LoginViews, rowOf } from './LoginViews';
import { isPasswordLong } from './validation';

const rememberKeys = { sign: 'qLog__remember-sign', account: 'qLog__remember-acc' };

const NEEDS_ID_CARD = 910001;

/**
 * The second pass works on the result of the first. Passwords and the ID card number both go
 * through here before they are sent.
 */
const transformed = (text: string): string => settings.passwordTransform(settings.passwordTransform(text));

export class LoginFlow {
  /** The pupil wants the account remembered. The password never is. */
  remember = false;

  constructor(
    private readonly views: LoginViews,
    private readonly captchas: LoginCaptchas,
    private readonly offersRemember: boolean,
    private readonly resetDisplay: (view: string) => void,
  ) {}

  /** Returns the account that the last pupil wanted remembered. */
  rememberedAccount(): string {
    // Without the offer this is false, even if an earlier tick is still stored.
    this.remember = this.offersRemember && localStorage.getItem(rememberKeys.sign) === 'true';
    return (this.remember && localStorage.getItem(rememberKeys.account)) || '';
  }

  setRemember(isTicked: boolean): void {
    this.remember = isTicked;
    localStorage.setItem(rememberKeys.sign, String(isTicked));
  }

  /**
   * Runs once or twice for a press. The first pass asks which captcha is wanted; if it is the
   * puzzle, its answer starts a second pass with `isChecked` set and the proof in `extra`.
   */
  async login(isChecked = false, extra: Fields = {}): Promise<void> {
    if (!this.checkPassword(6)) return;
    const { views, captchas } = this;
    const { display } = views;
    const [phone, idcard] = [views.valueOfField('phone'), views.pageChildren.idcard!];
    const request: Fields = { phone, password: transformed(views.valueOfField('password')) };
    if (idcard.value) request.cardid = transformed(idcard.value);

    if (!isChecked) {
      const check = await captchas.checkAccount();
      // The view has changed during the wait, so its button and messages are no longer this
      // login's concern.
      if (display !== views.display) return;
      if (check?.errNo !== 0) {
        captchas.isRequireing = false;
        views.setButton({ isEnabled: true });
        return views.warningMsg(check?.errstr);
      }
      captchas.spamType = check.data?.antispam?.spamType ?? Spam.none;
      // Only the puzzle interrupts a password login. With any other type the request goes out at
      // once.
      if (captchas.spamType === Spam.puzzle) return this.loginAfterPuzzle();
    }

    const answer = await this.submit('login', { ...request, ...extra });
    if (answer?.errNo === 0) {
      // The account is stored only after an accepted login. An unticked box removes the one stored
      // earlier, but only where the choice is offered.
      if (this.remember) localStorage.setItem(rememberKeys.account, phone);
      else if (this.offersRemember) localStorage.removeItem(rememberKeys.account);
      this.signedIn();
    } else if (answer) {
      // Refusal 910001 shows the ID card row and any other hides it. The field is emptied either
      // way, so the next attempt sends a number only if it is typed again.
      rowOf(idcard).hidden = answer.errNo !== NEEDS_ID_CARD;
      idcard.value = '';
      if (answer.errNo === NEEDS_ID_CARD) idcard.focus();
      views.setHeight();
    }
  }

  private loginAfterPuzzle(): Promise<void> {
    return this.captchas.showPuzzleCaptcha((answer) => {
      // The second pass reads the form afresh. Without `true` it would check the account again and
      // could ask for another puzzle.
      if (answer) void this.login(true, { ...answer, spamType: Spam.puzzle });
      else this.views.setButton({ isEnabled: true });
    });
  }

  async mLogin(): Promise<void> {
    const answer = await this.submit('mlogin', this.phoneAndCode());
    if (answer?.errNo === 0) this.signedIn();
  }

  async register(): Promise<void> {
    if (!(await this.setPassword('register'))) return;
    this.signedIn();
    // After the change of view, which hides the tips.
    this.views.successMsg('注册成功');
  }

  async reset(): Promise<void> {
    if (!(await this.setPassword('resetPassword'))) return;
    this.views.successMsg('密码修改成功');
    // The change of view hides the tips, so the message gets two seconds first.
    this.views.later(2000, () => this.resetDisplay('Login'));
  }

  async logout(): Promise<void> {
    if ((await this.submit('logout', {}))?.errNo === 0) this.resetDisplay('mLogin');
  }

  private phoneAndCode(): Fields {
    return { phone: this.views.valueOfField('phone'), randToken: this.views.valueOfField('randToken') };
  }

  /**
   * Signing in passes 6 and setting a password passes 8. A failure enables the button here,
   * because no `submit` follows to do it.
   */
  private checkPassword(least: number): boolean {
    if (isPasswordLong(this.views.valueOfField('password'), least)) return true;
    this.views.setButton({ isEnabled: true });
    this.views.warningMsg('密码长度不正确，请输入正确的密码');
    return false;
  }

  private async setPassword(operation: Operation): Promise<boolean> {
    if (!this.checkPassword(8)) return false;
    const password = transformed(this.views.valueOfField('password'));
    return (await this.submit(operation, { ...this.phoneAndCode(), password }))?.errNo === 0;
  }

  /** Enables the button again when the answer is there, and shows a refusal. */
  private async submit(operation: Operation, args: Fields): Promise<LoginResult | undefined> {
    const { views } = this;
    // Remembered before the wait, so that a late answer does not enable the button or move the
    // pupil in a view shown since.
    const { display } = views;
    const answer = await views.ask(operation, args);
    const { randToken, password } = views.pageChildren;
    if (display === views.display) views.setButton({ isEnabled: true });
    // A missing answer counts as a refusal too, though without a text of its own.
    if (answer?.errNo !== 0) views.warningMsg(answer?.errstr);
    if (answer?.errNo !== 0 && display === views.display) views.returnTo(randToken ?? password);
    return answer;
  }

  private signedIn(): void {
    loginStat.send({ name: beacons.signedIn });
    this.resetDisplay('Logout');
  }
}
