// The login panel: it builds its views into the page, switches between them, and passes clicks and keys to its parts.
import { LoginSDK } from '../core/LoginSDK';
import { beacons, loginStat } from '../core/LoginStat';
import { plat } from '../core/utils';
import { LoginCaptchas } from './LoginCaptchas';
import { LoginCodes, SendType } from './LoginCodes';
import { LoginFlow } from './LoginFlow';
import { LoginRowBuilder } from './LoginRowBuilder';
import { LoginViews, rowOf } from './LoginViews';
import type { Command, PanelCore, PanelOptions } from './types';
import { isPhone, isStrong, passesPhoneFilter, withoutAddition } from './validation';

/** A full phone number takes the pupil to the password. Who presses Tab there by habit must not end up behind it. */
const ignoreTab = (event: KeyboardEvent): void => {
  if (event.key === 'Tab' && !event.shiftKey) event.preventDefault();
};

export class LoginPanel {
  private readonly jsSDK: LoginSDK;
  private readonly rows: LoginRowBuilder;
  private readonly views: LoginViews;
  private readonly captchas: LoginCaptchas;
  private readonly codes: LoginCodes;
  private readonly flow: LoginFlow;
  /** The view that the page has asked for before the views were built. */
  private askedView = '';

  constructor(private readonly options: PanelOptions) {
    this.jsSDK = new LoginSDK(options.sdkConfig);
    this.rows = new LoginRowBuilder(options);
    this.views = new LoginViews(this.jsSDK);
    this.captchas = new LoginCaptchas(this.views);
    this.codes = new LoginCodes(this.views, this.captchas);
    this.flow = new LoginFlow(this.views, this.captchas, 'remember' in options, (name) => this.resetDisplay(name));
  }

  start(): PanelCore {
    const { el, needCheck } = this.options;
    loginStat.setConfig(this.jsSDK.params);
    this.views.phone = this.flow.rememberedAccount();
    if (el) {
      this.rows.insertStyle();
      if (needCheck) this.build(el);
      else this.jsSDK.on('init', () => this.build(el));
    }
    return Object.assign(this.jsSDK, {
      gotoView: (name: string) => {
        if (this.views.root) this.resetDisplay(name);
        else this.askedView = name;
      },
      getDom: () => this.views.container,
    });
  }

  private build(selector: string): void {
    const host = document.querySelector(selector);
    if (!host) return console.warn(`The login panel finds no element "${selector}".`);
    host.innerHTML = this.rows.markup();
    const root = host.firstElementChild as HTMLElement;
    this.views.take(root);
    this.listen(root);
    const { tabName, viewDefault, isLogin } = this.options;
    this.resetDisplay(this.askedView || tabName || viewDefault || (isLogin ? 'Logout' : this.rows.viewList[0]));
    this.jsSDK.on('error', () => this.views.warningMsg('网络繁忙'));
    if (this.jsSDK.params.redirect) void this.views.ask('checkLogin', {});
  }

  private resetDisplay(name: string): void {
    const { views, captchas, codes } = this;
    const { viewList } = this.rows;
    const to = viewList.includes(name) ? name : viewList[0];
    const from = views.tabName || to;
    codes.stopCountdown();
    views.setButton({ isEnabled: false });
    codes.setGetCode(false);
    captchas.clearCheck();
    if (!views.container[to]) return views.warningMsg(`${name}界面不存在，请确认`);

    views.show(to);
    captchas.reset();
    const { phone, remember } = views.pageChildren;
    if (remember) remember.checked = this.flow.remember;
    this.dataCheck();
    if (this.options.autoLogin) phone?.focus();
    this.jsSDK.fire('viewChange', { to, from });
    // The page may have changed the view's look just now.
    views.setHeight();
    captchas.closePuzzle();
  }

  /** Enables the buttons that the fields allow, and returns whether all fields are valid. */
  private dataCheck(): boolean {
    const areValid = this.views.dataCheck();
    this.codes.setGetCode(true);
    return areValid;
  }

  private listen(root: HTMLElement): void {
    const presses = Object.entries(this.presses());
    root.addEventListener(plat === 'pc' ? 'click' : 'touchstart', (event) => {
      for (const [selector, handle] of presses) {
        const pressed = (event.target as Element).closest<HTMLElement>(selector);
        if (!pressed) continue;
        // The label around a control would press its input as well.
        if (event.type === 'click' && !(pressed instanceof HTMLInputElement)) event.preventDefault();
        return handle(pressed);
      }
    });
    root.addEventListener('input', ({ target }) => this.typed(target as HTMLInputElement));
    root.addEventListener('beforeinput', (event) => this.takeCopied(event));
    root.addEventListener('keydown', (event) => {
      const { phone, password } = this.views.pageChildren;
      if (event.target === phone && !passesPhoneFilter(event, phone.value)) event.preventDefault();
      const control = (event.target as Element).closest<HTMLElement>('[role=button]');
      if (control && ['Enter', ' '].includes(event.key)) {
        event.preventDefault();
        return control.click();
      }
      // A key that is held down would send the password once a second.
      if (event.key !== 'Enter' || event.repeat || !(event.target instanceof HTMLInputElement)) return;
      if (this.views.tabName !== 'Login') this.views.pageChildren.button?.click();
      else if (event.target === password && !this.views.isBusy && this.dataCheck()) {
        this.views.setButton({ isEnabled: false, isBusy: true });
        void this.flow.login();
      }
    });
  }

  private presses(): Record<string, (pressed: HTMLElement) => void> {
    const tell = (name: string, step: string) => {
      loginStat.send({ name });
      this.views.log(step);
    };
    return {
      '[data-SDKturn]': (link) => this.resetDisplay(link.getAttribute('data-SDKturn')!),
      '[data-command]': (button) => this.command(button),
      '[data-sdkDom=phone]': () => tell(beacons.phoneField, 'account'),
      '[data-sdkDom=randToken]': () => tell(beacons.codeField, 'message'),
      '[data-sdkDom=checkInput]': () => tell(beacons.imageField, 'code'),
      '[data-sdkDom^=clear]': (control) => this.clear(rowOf(control).querySelector('input')!),
      '[data-sdkDom=videoCode]': () => this.codes.askForCode(SendType.voice),
      '.krvLogin__code': () => {
        tell(beacons.getCode, 'touchMessage');
        if (!this.views.pageChildren.msgCode!.disabled) this.codes.askForCode(SendType.text);
      },
      '[data-sdkDom=codeRefresh]': () => this.codes.refreshImage(),
      '[data-sdkDom=showPassword]': () => {
        const password = this.views.pageChildren.password!;
        password.type = password.type === 'password' ? 'text' : 'password';
      },
    };
  }

  /** What is pasted or dropped may hold more than the number. The field would keep that, and cut off the rest. */
  private takeCopied(event: InputEvent): void {
    const { phone, randToken, checkInput, idcard } = this.views.pageChildren;
    const field = [phone, randToken, checkInput, idcard].find((one) => one === event.target);
    const text = withoutAddition(event.data ?? '');
    if (!field || !/^insertFrom(Paste|Drop)$/.test(event.inputType) || text.length > field.maxLength) return;
    event.preventDefault();
    // A whole number takes the place of what was typed before.
    if (text.length === field.maxLength) field.select();
    // After a new `value`, Ctrl+Z would mix old and new text.
    document.execCommand('insertText', false, text);
  }

  private typed(input: HTMLInputElement): void {
    const { remember, phone, password, randToken } = this.views.pageChildren;
    if (input === remember) return this.flow.setRemember(input.checked);
    const areValid = this.dataCheck();
    if (input === phone) {
      this.captchas.showImageRow(false);
      if (isPhone(phone.value)) {
        this.captchas.forget();
        if (this.rows.isPc && password) {
          password.focus();
          password.addEventListener('keydown', ignoreTab, { once: true });
        }
      }
    }
    if (areValid && input === randToken && this.views.tabName === 'mLogin' && this.options.autoLogin) {
      input.blur();
      void this.flow.mLogin();
    }
  }

  private clear(input: HTMLInputElement): void {
    input.value = '';
    input.focus();
    this.dataCheck();
    if (input === this.views.pageChildren.phone) this.captchas.clearCheck();
  }

  private command(button: HTMLElement): void {
    const command = button.dataset.command as Command;
    this.views.blurInputs();
    if (command !== 'logout') {
      if (button.matches(':disabled') || !this.views.checkPhone()) return;
      if (this.views.pageChildren.repeat) {
        const { password, repeat } = this.views.pageChildren;
        if (!isStrong(password!.value)) {
          this.views.warningMsg('密码需要包含字母、数字或者符号至少两种');
          return this.views.returnTo(password);
        }
        if (password!.value !== repeat.value) {
          this.views.warningMsg('两次密码不一致');
          return this.views.returnTo(repeat);
        }
      }
      this.views.setButton({ isEnabled: false, isBusy: true });
    }
    void this.flow[command]();
  }
}
