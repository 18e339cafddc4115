// The way to a code: account check, captcha if one is asked for, the request, the countdown.
import { beacons, loginStat } from '../core/LoginStat';
import { REPEAT_MS } from '../core/transport';
import type { Fields, LoginResult } from '../core/types';
import { type CaptchaAnswer, LoginCaptchas } from './LoginCaptchas';
import { Spam } from './LoginViews';

export const SendType = { text: 1, voice: 2 } as const;

/** What the code is for, by the view that asks. */
const tokenTypes: Partial<Record<string, number>> = { Register: 4, Reset: 5, mLogin: 6, Login: 6 };

/** Refusals that no captcha mends. */
const finalRefusals = [21002, 21023, 21024, 21028];
const CHECK_AGAIN = 1;

export class LoginCodes extends LoginCaptchas {
  /** A refused request is repeated once for each press; a passport that keeps refusing is not asked for ever. */
  private mayRepeat = false;

  private get hasCaptcha(): boolean {
    return this.spamType >= Spam.image && this.spamType <= Spam.puzzle;
  }

  private get isWaiting(): boolean {
    return this.isRequireing || !!this.timer;
  }

  protected askForCode(sendType: number): void {
    if (this.isRequireing || !this.checkPhone()) return;
    this.mayRepeat = true;
    if (this.spamType !== Spam.undecided) return void this.countDown(sendType);
    if (sendType === SendType.voice) this.stopCountdown();
    void this.sendCheckCode(sendType);
  }

  /** Asks the passport which captcha it wants of this number. */
  protected checkAccount(): Promise<LoginResult | undefined> {
    return this.ask('isNeedCheckCode', { phone: this.valueOfField('phone'), spamType: Spam.puzzle });
  }

  private async sendCheckCode(sendType: number): Promise<void> {
    if (this.timer) return;
    this.forgetCaptcha();
    if (!this.checkPhone() || this.isRequireing) return;
    const { display } = this;
    this.isRequireing = true;
    this.pageChildren.randToken?.blur();
    const answer = await this.checkAccount();
    if (display !== this.display) return;
    this.isRequireing = false;
    if (answer?.errNo !== 0) return this.warningMsg(answer?.errstr);
    this.spamType = answer.data?.antispam?.spamType ?? Spam.none;
    if (this.hasCaptcha) {
      this.log('showCode');
      this.getCheckInfo(sendType);
    } else {
      void this.countDown(sendType);
      this.clearCheck();
    }
  }

  /** The captcha step. */
  protected getCheckInfo(sendType: number): void {
    if (this.isWaiting || !this.checkPhone()) return;
    if (!this.hasCaptcha) return void this.sendCheckCode(sendType);
    this.pageChildren.randToken?.blur();
    this.isRequireing = true;
    this.vcodeId = '';
    if (this.spamType === Spam.image) void this.showImageCode();
    else if (this.spamType === Spam.ticket) void this.showTicketWidget(() => void this.countDown(sendType));
    else this.initPuzzleCaptcha(sendType);
  }

  private initPuzzleCaptcha(sendType: number): void {
    void this.showPuzzleCaptcha((answer) => {
      this.isRequireing = false;
      if (answer) void this.countDown(sendType, answer);
    });
  }

  private async countDown(sendType: number, captcha?: CaptchaAnswer): Promise<void> {
    if (this.isWaiting) return;
    // An image that has failed to come cannot be copied: it is asked for again, like the other captchas.
    const isPassed = this.spamType === Spam.puzzle ? captcha : this.vcodeId;
    if (this.hasCaptcha && !isPassed) return this.getCheckInfo(sendType);
    const { display } = this;
    this.setGetCode(false);
    const answer = await this.sendMessage(sendType, captcha);
    if (display !== this.display) return;
    if (answer?.errNo === 0) return this.codeSent();
    this.setGetCode(true);
    if (answer) this.codeRefused(answer, sendType);
  }

  private async sendMessage(sendType: number, captcha?: CaptchaAnswer): Promise<LoginResult | undefined> {
    if (!this.checkPhone()) return undefined;
    const request: Fields = { phone: this.valueOfField('phone'), sendType };
    if (this.hasCaptcha) {
      const { spamType, vcodeId } = this;
      const vcode = this.valueOfField('checkInput');
      this.pageChildren.randToken?.blur();
      if (spamType === Spam.image && !vcode) return void this.warningMsg('图形验证码为空哦');
      const proofs: Record<number, object | undefined> = {
        [Spam.image]: { vcode, vcodeId },
        [Spam.ticket]: { ticket: vcodeId },
        [Spam.puzzle]: captcha,
      };
      Object.assign(request, { spamType }, proofs[spamType]);
      this.log('submitCode');
    } else {
      this.pageChildren.randToken?.focus();
    }
    return this.ask('sendMessage', { ...request, tokenType: tokenTypes[this.tabName] });
  }

  private codeSent(): void {
    this.forgetCaptcha();
    this.successMsg('验证码已经发送');
    loginStat.send({ name: beacons.codeSent });
    this.log('sendMessage');
    let left = 60;
    const tick = () => {
      if (left === 45) this.isRequireing = false;
      if (left === 45 || left === 0) this.setHeight();
      if (left === 0) this.stopCountdown();
      else this.pageChildren.msgCode!.textContent = `${left--}s后重试`;
    };
    this.stopCountdown();
    this.timer = setInterval(tick, 1000);
    this.setGetCode(false);
    tick();
  }

  private codeRefused({ errNo, errstr }: LoginResult, sendType: number): void {
    if (finalRefusals.includes(errNo)) return this.warningMsg(errstr);
    if (this.hasCaptcha) {
      this.getCheckInfo(sendType);
    } else if (this.mayRepeat) {
      this.checkAgain(sendType);
      if (errNo === CHECK_AGAIN) return;
    } else {
      // The passport may want a captcha by now: the next press finds out.
      this.forgetCaptcha();
    }
    this.warningMsg(errstr);
  }

  private checkAgain(sendType: number): void {
    this.mayRepeat = false;
    this.isRequireing = true;
    // Any sooner, the core would refuse it as a repeat.
    this.later(REPEAT_MS, () => {
      this.isRequireing = false;
      void this.sendCheckCode(sendType);
    });
  }
}
