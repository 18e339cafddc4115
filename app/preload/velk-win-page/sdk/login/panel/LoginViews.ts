// The panel's state, and what it shows: one view at a time, which buttons are enabled, the two tips.
import { LoginSDK, type Operation } from '../core/LoginSDK';
import { CODE_CHECK, isRepeat, NETWORK_FAULT } from '../core/transport';
import type { Fields, LoginResult } from '../core/types';
import { GET_CODE, LoginRowBuilder } from './LoginRowBuilder';
import type { Field, Marked, View } from './types';
import { fieldRules, isPhone } from './validation';

const ACTIVE = 'qLog__Active';
const BUSY = 'disable';
const TIP_MS = 2000;

/** The captcha that the passport asks for. */
export const Spam = { undecided: -1, none: 0, image: 1, ticket: 2, puzzle: 3 } as const;

export const rowOf = (element: Element): HTMLElement => element.closest('.krvLogin__row')!;

export class LoginViews extends LoginRowBuilder {
  protected readonly jsSDK = new LoginSDK(this.options.sdkConfig);
  protected readonly container: Partial<Record<string, View>> = {};
  protected root!: HTMLElement;
  protected tabName = '';
  protected pageView: HTMLElement | undefined;
  protected pageChildren: Marked = {};
  /** Counts the view displays: what is answered to an earlier one must not act on the present one. */
  protected display = 0;
  /** Follows the pupil from view to view. */
  protected phone = '';
  protected remember = false;
  protected spamType: number = Spam.undecided;
  /** The image's id, or the widget's ticket. */
  protected vcodeId = '';
  /** An account check is under way, or a captcha is up. */
  protected isRequireing = false;
  /** The countdown. */
  protected timer: ReturnType<typeof setInterval> | undefined;
  protected checkImgNum = 0;
  protected puzzleCaptcha: { show(): void; destroy(): void } | undefined;
  private readonly askedAt: Partial<Record<Operation, number>> = {};
  private tipTimer: ReturnType<typeof setTimeout> | undefined;

  /** Gives nothing when the exchange has failed, and has told the pupil so. A refusal comes with a text to show. */
  protected async ask(operation: Operation, args: Fields): Promise<LoginResult | undefined> {
    // The core refuses a double click as if the network had failed; what the first click is answered must stay in sight.
    const isDoubleClick = isRepeat(Date.now(), this.askedAt[operation]);
    if (!isDoubleClick) this.askedAt[operation] = Date.now();
    try {
      const answer = await this.jsSDK[operation](args);
      const lacksText = !answer.errstr && answer.errNo !== 0 && answer.errNo !== CODE_CHECK;
      return lacksText ? { ...answer, errstr: NETWORK_FAULT } : answer;
    } catch (failure) {
      // Not a failure record, but the fault of a listener.
      if (failure instanceof Error) throw failure;
      if (!isDoubleClick) this.warningMsg(NETWORK_FAULT);
      return undefined;
    }
  }

  /** Unless the view has been left by then. */
  protected later(ms: number, step: () => void): void {
    const { display } = this;
    setTimeout(() => display === this.display && step(), ms);
  }

  /** Where the pupil goes on after a refusal: what is typed next takes the place of what was refused. */
  protected returnTo(field?: HTMLInputElement): void {
    if (document.activeElement instanceof HTMLInputElement) return;
    field?.focus();
    field?.select();
  }

  protected log(step: string): void {
    this.jsSDK.fire('log', step);
  }

  protected valueOfField(field: Field): string {
    return this.pageChildren[field]?.value ?? '';
  }

  protected resetDisplay(name: string): void {
    const to = this.viewList.includes(name) ? name : this.viewList[0];
    const from = this.tabName || to;
    const target = this.container[to];
    this.stopCountdown();
    this.setButton({ isEnabled: false });
    this.setGetCode(false);
    this.clearCheck();
    if (!target) return this.warningMsg(`${name}界面不存在，请确认`);

    // Nothing that was typed stays behind in a hidden view, a password least of all.
    for (const input of this.root.querySelectorAll('input')) input.value = '';
    for (const active of this.root.querySelectorAll(`.${ACTIVE}`)) active.classList.remove(ACTIVE);
    target.el.classList.add(ACTIVE);
    this.root.setAttribute('data-showPage', to);
    this.display++;
    this.tabName = to;
    this.pageView = target.el;
    this.pageChildren = target.children;
    this.spamType = Spam.undecided;
    this.isRequireing = false;
    this.checkImgNum = 0;

    const { phone, password, remember } = target.children;
    if (password) password.type = 'password';
    if (phone) phone.value = this.phone;
    if (remember) remember.checked = this.remember;
    this.dataCheck();
    if (this.options.autoLogin) phone?.focus();
    this.jsSDK.fire('viewChange', { to, from });
    // After the page has had its say on the view's look.
    this.setHeight();
    this.puzzleCaptcha?.destroy();
    this.puzzleCaptcha = undefined;
  }

  protected setHeight(): void {
    const height = this.pageView?.offsetHeight;
    this.root.style.height = height ? `${height}px` : 'auto';
  }

  /** Enables what the fields allow, and says whether all are valid. */
  protected dataCheck(changed?: Field): boolean {
    let areValid = true;
    for (const [field, rule] of Object.entries(fieldRules)) {
      const input = this.pageChildren[field as Field];
      if (!input) continue;
      areValid &&= rule(input.value);
      rowOf(input)
        .querySelector('.krvLogin__icon-close')
        ?.classList.toggle(ACTIVE, input.value !== '');
    }
    const { phone, password, button } = this.pageChildren;
    if (button) button.disabled = !areValid || this.isBusy;
    if (!phone) return areValid;

    this.phone = phone.value;
    this.setGetCode(true);
    if (changed === 'phone') {
      this.showImageRow(false);
      if (isPhone(phone.value)) {
        this.forgetCaptcha();
        if (this.isPc) password?.focus();
      }
    }
    return areValid;
  }

  /** Warns of a phone number that is none. */
  protected checkPhone(): boolean {
    const phone = this.valueOfField('phone');
    if (!isPhone(phone)) this.warningMsg(phone ? '手机号格式不正确' : '请输入手机号');
    return isPhone(phone);
  }

  /** A submission is under way. */
  protected get isBusy(): boolean {
    return Boolean(this.pageChildren.button?.classList.contains(BUSY));
  }

  protected setButton({ isEnabled, isBusy = false }: { isEnabled: boolean; isBusy?: boolean }): void {
    const { button } = this.pageChildren;
    if (!button) return;
    button.disabled = !isEnabled;
    button.classList.toggle(BUSY, isBusy);
  }

  /** It is never enabled without a valid phone number or during the countdown. */
  protected setGetCode(isEnabled: boolean): void {
    const { msgCode } = this.pageChildren;
    if (msgCode) msgCode.disabled = !isEnabled || !!this.timer || !isPhone(this.valueOfField('phone'));
  }

  protected stopCountdown(): void {
    clearInterval(this.timer);
    this.timer = undefined;
    if (this.pageChildren.msgCode) this.pageChildren.msgCode.textContent = GET_CODE;
    this.setGetCode(true);
  }

  protected forgetCaptcha(): void {
    this.spamType = Spam.undecided;
    this.vcodeId = '';
  }

  protected showImageRow(isShown: boolean): void {
    const { check } = this.pageChildren;
    if (!check || check.hidden !== isShown) return;
    check.hidden = !isShown;
    this.setHeight();
  }

  protected clearCheck(): void {
    this.pageChildren.captcha?.replaceChildren();
    this.showImageRow(false);
    this.vcodeId = '';
  }

  protected warningMsg(text?: string): void {
    this.showTip('warn', text);
  }

  protected successMsg(text: string): void {
    this.showTip('success', text);
  }

  private showTip(kind: 'warn' | 'success', text?: string): void {
    if (!text) return;
    let shown = String(text);
    for (const filter of this.jsSDK.bindList.message ?? []) shown = (filter(shown, this.tabName) as string) || shown;
    const { el } = this.container[kind]!;
    this.container[kind === 'warn' ? 'success' : 'warn']!.el.classList.remove(ACTIVE);
    el.textContent = shown;
    el.classList.add(ACTIVE);
    clearTimeout(this.tipTimer);
    this.tipTimer = setTimeout(() => el.classList.remove(ACTIVE), TIP_MS);
  }
}
