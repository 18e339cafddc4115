// Puts the panel into the page, and hands presses and keys to what they set going.
import { beacons, loginStat } from '../core/LoginStat';
import { plat } from '../core/utils';
import { SendType } from './LoginCodes';
import { LoginFlow, rememberKeys } from './LoginFlow';
import { rowOf } from './LoginViews';
import type { Field, PanelCore, View } from './types';
import { isStrong, passesPhoneFilter } from './validation';

type Command = 'login' | 'mLogin' | 'register' | 'reset' | 'logout';

const markOf = (element: Element): string => element.getAttribute('data-sdkDom') ?? '';

function viewOf(el: HTMLElement): View {
  const marked = [...el.querySelectorAll('[data-sdkDom]')];
  return { el, children: Object.fromEntries(marked.map((child) => [markOf(child), child])) };
}

export class LoginPanel extends LoginFlow {
  /** A page may ask for a view before there are any. */
  private askedView = '';

  start(): PanelCore {
    const { el, needCheck } = this.options;
    loginStat.setConfig(this.jsSDK.params);
    this.remember = this.offersRemember && localStorage.getItem(rememberKeys.sign) === 'true';
    if (this.remember) this.phone = localStorage.getItem(rememberKeys.account) ?? '';
    if (el) {
      this.insertStyle();
      if (needCheck) this.build(el);
      else this.jsSDK.on('init', () => this.build(el));
    }
    return Object.assign(this.jsSDK, {
      gotoView: (name: string) => {
        if (this.root) this.resetDisplay(name);
        else this.askedView = name;
      },
      getDom: () => this.container,
    });
  }

  private build(selector: string): void {
    const host = document.querySelector(selector);
    if (!host) return console.warn(`The login panel finds no element "${selector}".`);
    host.innerHTML = this.markup();
    this.root = host.firstElementChild as HTMLElement;
    for (const el of this.root.children as HTMLCollectionOf<HTMLElement>) {
      const tip = markOf(el) === 'warning' ? 'warn' : 'success';
      this.container[el.getAttribute('data-SDKpage') ?? tip] = viewOf(el);
    }
    this.listen();
    const { tabName, viewDefault, isLogin } = this.options;
    this.resetDisplay(this.askedView || tabName || viewDefault || (isLogin ? 'Logout' : this.viewList[0]));
    this.jsSDK.on('error', () => this.warningMsg('网络繁忙'));
    if (this.jsSDK.params.redirect) void this.ask('checkLogin', {});
  }

  private listen(): void {
    const presses = Object.entries(this.presses());
    this.root.addEventListener(plat === 'pc' ? 'click' : 'touchstart', (event) => {
      for (const [selector, handle] of presses) {
        const pressed = (event.target as Element).closest<HTMLElement>(selector);
        if (!pressed) continue;
        // The label around a control would press its input as well.
        if (event.type === 'click' && !(pressed instanceof HTMLInputElement)) event.preventDefault();
        return handle(pressed);
      }
    });
    this.root.addEventListener('input', ({ target }) => this.typed(target as HTMLInputElement));
    this.root.addEventListener('keydown', (event) => {
      const { phone, password } = this.pageChildren;
      if (event.target === phone && !passesPhoneFilter(event, phone.value)) event.preventDefault();
      const control = (event.target as Element).closest<HTMLElement>('[role=button]');
      if (control && ['Enter', ' '].includes(event.key)) {
        event.preventDefault();
        return control.click();
      }
      // A key that is held down would guess once a second.
      if (event.key !== 'Enter' || event.repeat || !(event.target instanceof HTMLInputElement)) return;
      if (this.tabName !== 'Login') this.pageChildren.button?.click();
      else if (event.target === password && !this.isBusy && this.dataCheck()) {
        this.setButton({ isEnabled: false, isBusy: true });
        void this.login();
      }
    });
  }

  private presses(): Record<string, (pressed: HTMLElement) => void> {
    const tell = (name: string, step: string) => {
      loginStat.send({ name });
      this.log(step);
    };
    return {
      '[data-SDKturn]': (link) => this.resetDisplay(link.getAttribute('data-SDKturn')!),
      '[data-command]': (button) => this.command(button),
      '[data-sdkDom=phone]': () => tell(beacons.phoneField, 'account'),
      '[data-sdkDom=randToken]': () => tell(beacons.codeField, 'message'),
      '[data-sdkDom=checkInput]': () => tell(beacons.imageField, 'code'),
      '[data-sdkDom^=clear]': (control) => this.clear(rowOf(control).querySelector('input')!),
      '[data-sdkDom=videoCode]': () => this.askForCode(SendType.voice),
      '.krvLogin__code': () => {
        tell(beacons.getCode, 'touchMessage');
        if (!this.pageChildren.msgCode!.disabled) this.askForCode(SendType.text);
      },
      '[data-sdkDom=codeRefresh]': () => {
        this.log('updateCode');
        this.checkImgNum = 0;
        this.getCheckInfo(SendType.text);
      },
      '[data-sdkDom=showPassword]': () => {
        const password = this.pageChildren.password!;
        password.type = password.type === 'password' ? 'text' : 'password';
      },
    };
  }

  private typed(input: HTMLInputElement): void {
    if (input === this.pageChildren.remember) {
      this.remember = input.checked;
      return localStorage.setItem(rememberKeys.sign, String(this.remember));
    }
    const field = markOf(input) as Field;
    if (this.dataCheck(field) && field === 'randToken' && this.tabName === 'mLogin' && this.options.autoLogin) {
      input.blur();
      void this.mLogin();
    }
  }

  private clear(input: HTMLInputElement): void {
    input.value = '';
    input.focus();
    this.dataCheck();
    if (input === this.pageChildren.phone) this.clearCheck();
  }

  private command(button: HTMLElement): void {
    const command = button.dataset.command as Command;
    this.blurInputs();
    if (command !== 'logout') {
      if (button.matches(':disabled') || !this.checkPhone()) return;
      if (this.pageChildren.repeat) {
        const { password, repeat } = this.pageChildren;
        if (!isStrong(password!.value)) {
          this.warningMsg('密码需要包含字母、数字或者符号至少两种');
          return this.returnTo(password);
        }
        if (password!.value !== repeat.value) {
          this.warningMsg('两次密码不一致');
          return this.returnTo(repeat);
        }
      }
      this.setButton({ isEnabled: false, isBusy: true });
    }
    void this[command]();
  }
}
