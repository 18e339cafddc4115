// What the submit buttons send.
import type { Operation } from '../core/LoginSDK';
import { beacons, loginStat } from '../core/LoginStat';
import type { Fields, LoginResult } from '../core/types';
import { settings } from '../settings';
import { LoginCodes } from './LoginCodes';
import { rowOf, Spam } from './LoginViews';
import { isPasswordLong } from './validation';

export const rememberKeys = { sign: 'qLog__remember-sign', account: 'qLog__remember-acc' };

const NEEDS_ID_CARD = 910001;

const transformed = (text: string): string => settings.passwordTransform(settings.passwordTransform(text));

export class LoginFlow extends LoginCodes {
  protected async login(isChecked = false, extra: Fields = {}): Promise<void> {
    if (!this.checkPassword(6)) return;
    const { display } = this;
    const [phone, idcard] = [this.valueOfField('phone'), this.pageChildren.idcard!];
    const request: Fields = { phone, password: transformed(this.valueOfField('password')) };
    if (idcard.value) request.cardid = transformed(idcard.value);

    if (!isChecked) {
      const check = await this.checkAccount();
      if (display !== this.display) return;
      if (check?.errNo !== 0) {
        this.isRequireing = false;
        this.setButton({ isEnabled: true });
        return this.warningMsg(check?.errstr);
      }
      this.spamType = check.data?.antispam?.spamType ?? Spam.none;
      if (this.spamType === Spam.puzzle) return this.initPuzzleCaptchaInPasswordView();
    }

    const answer = await this.submit('login', { ...request, ...extra });
    if (answer?.errNo === 0) {
      if (this.remember) localStorage.setItem(rememberKeys.account, phone);
      else if (this.offersRemember) localStorage.removeItem(rememberKeys.account);
      this.signedIn();
    } else if (answer) {
      rowOf(idcard).hidden = answer.errNo !== NEEDS_ID_CARD;
      idcard.value = '';
      if (answer.errNo === NEEDS_ID_CARD) idcard.focus();
      this.setHeight();
    }
  }

  private initPuzzleCaptchaInPasswordView(): Promise<void> {
    return this.showPuzzleCaptcha((answer) => {
      if (answer) void this.login(true, { ...answer, spamType: Spam.puzzle });
      else this.setButton({ isEnabled: true });
    });
  }

  protected async mLogin(): Promise<void> {
    const answer = await this.submit('mlogin', this.phoneAndCode());
    if (answer?.errNo === 0) this.signedIn();
  }

  protected async register(): Promise<void> {
    if (!(await this.setPassword('register'))) return;
    this.signedIn();
    // After the change of view, which hides the tips.
    this.successMsg('注册成功');
  }

  protected async reset(): Promise<void> {
    if (!(await this.setPassword('resetPassword'))) return;
    this.successMsg('密码修改成功');
    this.later(2000, () => this.resetDisplay('Login'));
  }

  protected async logout(): Promise<void> {
    if ((await this.submit('logout', {}))?.errNo === 0) this.resetDisplay('mLogin');
  }

  private phoneAndCode(): Fields {
    return { phone: this.valueOfField('phone'), randToken: this.valueOfField('randToken') };
  }

  private checkPassword(least: number): boolean {
    if (isPasswordLong(this.valueOfField('password'), least)) return true;
    this.setButton({ isEnabled: true });
    this.warningMsg('密码长度不正确，请输入正确的密码');
    return false;
  }

  private async setPassword(operation: Operation): Promise<boolean> {
    if (!this.checkPassword(8)) return false;
    const password = transformed(this.valueOfField('password'));
    return (await this.submit(operation, { ...this.phoneAndCode(), password }))?.errNo === 0;
  }

  /** Restores the button when it is over, and shows a refusal. */
  private async submit(operation: Operation, args: Fields): Promise<LoginResult | undefined> {
    const { display } = this;
    const answer = await this.ask(operation, args);
    const { randToken, password } = this.pageChildren;
    if (display === this.display) this.setButton({ isEnabled: true });
    if (answer?.errNo !== 0) this.warningMsg(answer?.errstr);
    if (answer?.errNo !== 0 && display === this.display) this.returnTo(randToken ?? password);
    return answer;
  }

  private signedIn(): void {
    loginStat.send({ name: beacons.signedIn });
    this.resetDisplay('Logout');
  }
}
