// Gets a code by text message: the account check, a captcha if the passport wants one, the request, the countdown.
import { beacons, loginStat } from '../core/LoginStat';
import { REPEAT_MS } from '../core/transport';
import type { Fields, LoginResult } from '../core/types';
import { type CaptchaAnswer, type LoginCaptchas, Spam } from './LoginCaptchas';
import { GET_CODE } from './LoginRowBuilder';
import type { LoginViews } from './LoginViews';
import { isPhone } from './validation';

export const SendType = { text: 1, voice: 2 } as const;

/** What the code is for, by the name of the view. */
const tokenTypes: Partial<Record<string, number>> = { Register: 4, Reset: 5, mLogin: 6, Login: 6 };

/** After these refusals a captcha would not help. */
const finalRefusals = [21002, 21023, 21024, 21028];
const CHECK_AGAIN = 1;

export class LoginCodes {
  /** Runs for the sixty seconds after a code was sent. */
  private timer: ReturnType<typeof setInterval> | undefined;
  /** A refused request is repeated once for each press, so that it never goes on for ever. */
  private mayRepeat = false;

  constructor(
    private readonly views: LoginViews,
    private readonly captchas: LoginCaptchas,
  ) {}

  private get isWaiting(): boolean {
    return this.captchas.isRequireing || !!this.timer;
  }

  askForCode(sendType: number): void {
    if (this.captchas.isRequireing || !this.views.checkPhone()) return;
    this.mayRepeat = true;
    if (this.captchas.spamType !== Spam.undecided) return void this.countDown(sendType);
    if (sendType === SendType.voice) this.stopCountdown();
    void this.sendCheckCode(sendType);
  }

  refreshImage(): void {
    this.views.log('updateCode');
    this.captchas.checkImgNum = 0;
    this.getCheckInfo(SendType.text);
  }

  /** The get-code button is never enabled without a valid phone number or during the countdown. */
  setGetCode(isEnabled: boolean): void {
    const { msgCode } = this.views.pageChildren;
    if (msgCode) msgCode.disabled = !isEnabled || !!this.timer || !isPhone(this.views.valueOfField('phone'));
  }

  stopCountdown(): void {
    clearInterval(this.timer);
    this.timer = undefined;
    const { msgCode } = this.views.pageChildren;
    if (msgCode) msgCode.textContent = GET_CODE;
    this.setGetCode(true);
  }

  private async sendCheckCode(sendType: number): Promise<void> {
    const { views, captchas } = this;
    if (this.timer) return;
    captchas.forget();
    if (!views.checkPhone() || captchas.isRequireing) return;
    const { display } = views;
    captchas.isRequireing = true;
    views.pageChildren.randToken?.blur();
    const answer = await captchas.checkAccount();
    if (display !== views.display) return;
    captchas.isRequireing = false;
    if (answer?.errNo !== 0) return views.warningMsg(answer?.errstr);
    captchas.spamType = answer.data?.antispam?.spamType ?? Spam.none;
    if (captchas.isWanted) {
      views.log('showCode');
      this.getCheckInfo(sendType);
    } else {
      void this.countDown(sendType);
      captchas.clearCheck();
    }
  }

  /** Shows the captcha that the passport wants, or finds out first which one that is. */
  private getCheckInfo(sendType: number): void {
    const { views, captchas } = this;
    if (this.isWaiting || !views.checkPhone()) return;
    if (!captchas.isWanted) return void this.sendCheckCode(sendType);
    captchas.show((answer) => void this.countDown(sendType, answer));
  }

  private async countDown(sendType: number, captcha?: CaptchaAnswer): Promise<void> {
    const { views, captchas } = this;
    if (this.isWaiting) return;
    // Without an image there is nothing to copy, so it is asked for again, like the other captchas.
    const isPassed = captchas.spamType === Spam.puzzle ? captcha : captchas.vcodeId;
    if (captchas.isWanted && !isPassed) return this.getCheckInfo(sendType);
    const { display } = views;
    this.setGetCode(false);
    const answer = await this.sendMessage(sendType, captcha);
    if (display !== views.display) return;
    if (answer?.errNo === 0) return this.codeSent();
    this.setGetCode(true);
    if (answer) this.codeRefused(answer, sendType);
  }

  private async sendMessage(sendType: number, captcha?: CaptchaAnswer): Promise<LoginResult | undefined> {
    const { views, captchas } = this;
    if (!views.checkPhone()) return undefined;
    const request: Fields = { phone: views.valueOfField('phone'), sendType };
    if (captchas.isWanted) {
      const { spamType, vcodeId } = captchas;
      const vcode = views.valueOfField('checkInput');
      views.pageChildren.randToken?.blur();
      if (spamType === Spam.image && !vcode) return void views.warningMsg('图形验证码为空哦');
      const proofs: Record<number, object | undefined> = {
        [Spam.image]: { vcode, vcodeId },
        [Spam.ticket]: { ticket: vcodeId },
        [Spam.puzzle]: captcha,
      };
      Object.assign(request, { spamType }, proofs[spamType]);
      views.log('submitCode');
    } else {
      views.pageChildren.randToken?.focus();
    }
    return views.ask('sendMessage', { ...request, tokenType: tokenTypes[views.tabName] });
  }

  private codeSent(): void {
    const { views, captchas } = this;
    captchas.forget();
    views.successMsg('验证码已经发送');
    loginStat.send({ name: beacons.codeSent });
    views.log('sendMessage');
    let left = 60;
    const tick = () => {
      if (left === 45) captchas.isRequireing = false;
      if (left === 45 || left === 0) views.setHeight();
      if (left === 0) this.stopCountdown();
      else views.pageChildren.msgCode!.textContent = `${left--}s后重试`;
    };
    this.stopCountdown();
    this.timer = setInterval(tick, 1000);
    this.setGetCode(false);
    tick();
  }

  private codeRefused({ errNo, errstr }: LoginResult, sendType: number): void {
    const { views, captchas } = this;
    if (finalRefusals.includes(errNo)) return views.warningMsg(errstr);
    if (captchas.isWanted) {
      this.getCheckInfo(sendType);
    } else if (this.mayRepeat) {
      this.checkAgain(sendType);
      if (errNo === CHECK_AGAIN) return;
    } else {
      // The passport may want a captcha by now. The next press finds out.
      captchas.forget();
    }
    views.warningMsg(errstr);
  }

  private checkAgain(sendType: number): void {
    const { views, captchas } = this;
    this.mayRepeat = false;
    captchas.isRequireing = true;
    // The core refuses a second request within this time.
    views.later(REPEAT_MS, () => {
      captchas.isRequireing = false;
      void this.sendCheckCode(sendType);
    });
  }
}
