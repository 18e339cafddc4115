// The captchas: which of the three the passport wants, how each is shown, and what the pupil has made of it.
import { beacons, loginStat } from '../core/LoginStat';
import { loadScript, REPEAT_MS } from '../core/transport';
import type { LoginResult } from '../core/types';
import { settings } from '../settings';
import type { LoginViews } from './LoginViews';

export const Spam = { undecided: -1, none: 0, image: 1, ticket: 2, puzzle: 3 } as const;

export interface CaptchaAnswer {
  ticket: string;
  randstr: string;
}

/** `ret` is 0 if the pupil has solved the captcha, and 2 if the pupil has closed it. */
type Callback = (result: CaptchaAnswer & { ret: number }) => void;

type PuzzleCaptcha = new (
  anchor: Element,
  appId: string,
  callback: Callback,
  options: object,
) => { show(): void; destroy(): void };

interface TicketWidget {
  capInit?(container: Element | undefined, options: { callback: Callback } & Record<string, unknown>): void;
  capDestroy?(): void;
}

const BUSY_NETWORK = '网络繁忙，请稍后再试';
const NO_IMAGE_YET = 40002;

export class LoginCaptchas {
  spamType: number = Spam.undecided;
  /** The image's id, or the widget's ticket. */
  vcodeId = '';
  /** An account check is under way, or a captcha is up. */
  isRequireing = false;
  /** How often the passport has had no image yet. */
  checkImgNum = 0;
  private puzzleCaptcha: { show(): void; destroy(): void } | undefined;
  private puzzleScript: Promise<boolean> | undefined;

  constructor(private readonly views: LoginViews) {}

  get isWanted(): boolean {
    return this.spamType >= Spam.image && this.spamType <= Spam.puzzle;
  }

  /** Asks the passport which captcha it wants for this phone number. */
  checkAccount(): Promise<LoginResult | undefined> {
    return this.views.ask('isNeedCheckCode', { phone: this.views.valueOfField('phone'), spamType: Spam.puzzle });
  }

  /** Forgets what was decided and passed: the next request for a code begins with an account check. */
  forget(): void {
    this.spamType = Spam.undecided;
    this.vcodeId = '';
  }

  /** Removes the captcha from the view. */
  clearCheck(): void {
    this.views.pageChildren.captcha?.replaceChildren();
    this.showImageRow(false);
    this.vcodeId = '';
  }

  /** Begins anew for a view that has just been shown. */
  reset(): void {
    this.spamType = Spam.undecided;
    this.isRequireing = false;
    this.checkImgNum = 0;
  }

  closePuzzle(): void {
    this.puzzleCaptcha?.destroy();
    this.puzzleCaptcha = undefined;
  }

  showImageRow(isShown: boolean): void {
    const { check } = this.views.pageChildren;
    if (!check || check.hidden !== isShown) return;
    check.hidden = !isShown;
    this.views.setHeight();
  }

  /**
   * Shows the captcha that the passport wants, and calls `passed` when the pupil has solved it.
   * After an image there is no call: the pupil copies the text and presses the get-code button again.
   */
  show(passed: (answer?: CaptchaAnswer) => void): void {
    this.views.pageChildren.randToken?.blur();
    this.isRequireing = true;
    this.vcodeId = '';
    if (this.spamType === Spam.image) return void this.showImageCode();
    if (this.spamType === Spam.ticket) return void this.showTicketWidget(passed);
    void this.showPuzzleCaptcha((answer) => {
      this.isRequireing = false;
      if (answer) passed(answer);
    });
  }

  /** Shows a fresh puzzle. `ended` gets no answer when the pupil has closed it, or when it could not be shown. */
  async showPuzzleCaptcha(ended: (answer?: CaptchaAnswer) => void): Promise<void> {
    const anchor = document.querySelector('[data-sdkDom=captchaDom]');
    if (!anchor) {
      console.warn('没有获取到【获取验证码】节点');
      return ended();
    }
    const { views } = this;
    const { display } = views;
    const { scriptUrl, constructorName, appId } = settings.puzzleCaptcha;
    this.showImageRow(false);
    views.log('updateCode');
    await (this.puzzleScript ??= loadScript(scriptUrl));
    const Puzzle = Reflect.get(window, constructorName) as PuzzleCaptcha | undefined;
    // The next press loads the script again.
    if (!Puzzle) this.puzzleScript = undefined;
    if (display !== views.display) return;
    if (!Puzzle) {
      views.warningMsg(BUSY_NETWORK);
      return ended();
    }
    const callback: Callback = ({ ret, ticket, randstr }) => {
      if (ret === 0) return ended({ ticket, randstr });
      if (ret === 2) {
        console.warn('用户主动关闭验证码');
        this.spamType = Spam.undecided;
      }
      ended();
      if (ret !== 2) throw new Error('发生错误，请稍候再试');
    };
    this.puzzleCaptcha?.destroy();
    this.puzzleCaptcha = new Puzzle(anchor, appId, callback, { bizState: { test: 1 } });
    this.puzzleCaptcha.show();
  }

  private async showImageCode(): Promise<void> {
    const { views } = this;
    const { display } = views;
    const answer = await views.ask('getCheckCode', { spamType: this.spamType, tikcet: '', randstr: '' });
    if (display !== views.display) return;
    if (answer?.errNo === NO_IMAGE_YET && ++this.checkImgNum <= 10) {
      // The core refuses a second request within this time.
      return views.later(REPEAT_MS, () => void this.showImageCode());
    }
    this.isRequireing = false;
    if (!answer) return views.warningMsg(BUSY_NETWORK);
    if (answer.errNo === NO_IMAGE_YET) {
      this.checkImgNum = 0;
      return views.warningMsg('网络有问题，请稍后再尝试手动更新');
    }
    if (answer.errNo !== 0) return views.warningMsg(answer.errstr);
    views.pageChildren.checkInput!.value = '';
    views.pageChildren.randomImg!.src = answer.data?.picUrl ?? '';
    this.vcodeId = answer.data?.vcodeId ?? '';
    this.showImageRow(true);
    loginStat.send({ name: beacons.imageShown });
  }

  private async showTicketWidget(passed: () => void): Promise<void> {
    const { views } = this;
    const { display } = views;
    const widget = window as TicketWidget;
    const { captcha } = views.pageChildren;
    views.blurInputs();
    views.log('updateCode');
    if (settings.ticketCaptchaUrl) {
      captcha?.replaceChildren();
      widget.capDestroy?.();
      await loadScript(settings.ticketCaptchaUrl);
      if (display !== views.display) return;
    }
    this.isRequireing = false;
    if (!widget.capInit) return views.warningMsg(BUSY_NETWORK);
    const callback: Callback = ({ ret, ticket }) => {
      if (ret !== 0 || display !== views.display) return;
      loginStat.send({ name: beacons.ticketPassed });
      this.vcodeId = ticket;
      passed();
    };
    this.spamType = Spam.ticket;
    widget.capDestroy?.();
    widget.capInit(captcha, { callback, type: 'popup', pos: 'fixed', showheader: false });
  }
}
