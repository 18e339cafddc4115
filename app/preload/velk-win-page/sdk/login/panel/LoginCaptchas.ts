// The three captchas. Each tells its caller when it is passed; what follows is not their matter.
import { beacons, loginStat } from '../core/LoginStat';
import { loadScript, REPEAT_MS } from '../core/transport';
import { settings } from '../settings';
import { LoginViews, Spam } from './LoginViews';

export interface CaptchaAnswer {
  ticket: string;
  randstr: string;
}

/** `ret` is 0 when passed, 2 when closed by the pupil. */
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

export class LoginCaptchas extends LoginViews {
  private puzzleScript: Promise<boolean> | undefined;

  protected blurInputs(): void {
    if (document.activeElement instanceof HTMLInputElement) document.activeElement.blur();
  }

  /** Always a fresh one. `ended` gets no answer when the puzzle was closed, or could not be shown. */
  protected async showPuzzleCaptcha(ended: (answer?: CaptchaAnswer) => void): Promise<void> {
    const anchor = document.querySelector('[data-sdkDom=captchaDom]');
    if (!anchor) {
      console.warn('没有获取到【获取验证码】节点');
      return ended();
    }
    const { display } = this;
    const { scriptUrl, constructorName, appId } = settings.puzzleCaptcha;
    this.showImageRow(false);
    this.log('updateCode');
    await (this.puzzleScript ??= loadScript(scriptUrl));
    const Puzzle = Reflect.get(window, constructorName) as PuzzleCaptcha | undefined;
    // The next press asks for the script again.
    if (!Puzzle) this.puzzleScript = undefined;
    if (display !== this.display) return;
    if (!Puzzle) {
      this.warningMsg(BUSY_NETWORK);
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

  /** The pupil copies the picture, and presses the get-code button again. */
  protected async showImageCode(): Promise<void> {
    const { display } = this;
    const answer = await this.ask('getCheckCode', { spamType: this.spamType, tikcet: '', randstr: '' });
    if (display !== this.display) return;
    if (answer?.errNo === NO_IMAGE_YET && ++this.checkImgNum <= 10) {
      // Any sooner, the core would refuse it as a repeat.
      return this.later(REPEAT_MS, () => void this.showImageCode());
    }
    this.isRequireing = false;
    if (!answer) return this.warningMsg(BUSY_NETWORK);
    if (answer.errNo === NO_IMAGE_YET) {
      this.checkImgNum = 0;
      return this.warningMsg('网络有问题，请稍后再尝试手动更新');
    }
    if (answer.errNo !== 0) return this.warningMsg(answer.errstr);
    this.pageChildren.checkInput!.value = '';
    this.pageChildren.randomImg!.src = answer.data?.picUrl ?? '';
    this.vcodeId = answer.data?.vcodeId ?? '';
    this.showImageRow(true);
    loginStat.send({ name: beacons.imageShown });
  }

  protected async showTicketWidget(passed: () => void): Promise<void> {
    const { display } = this;
    const widget = window as TicketWidget;
    const { captcha } = this.pageChildren;
    this.blurInputs();
    this.log('updateCode');
    if (settings.ticketCaptchaUrl) {
      captcha?.replaceChildren();
      widget.capDestroy?.();
      await loadScript(settings.ticketCaptchaUrl);
      if (display !== this.display) return;
    }
    this.isRequireing = false;
    if (!widget.capInit) return this.warningMsg(BUSY_NETWORK);
    const callback: Callback = ({ ret, ticket }) => {
      if (ret !== 0 || display !== this.display) return;
      loginStat.send({ name: beacons.ticketPassed });
      this.vcodeId = ticket;
      passed();
    };
    this.spamType = Spam.ticket;
    widget.capDestroy?.();
    widget.capInit(captcha, { callback, type: 'popup', pos: 'fixed', showheader: false });
  }
}
