// The view that is shown: its fields, its submit button, the two tips, and the passport's answers to its requests.
import type { LoginSDK, Operation } from '../core/LoginSDK';
import { CODE_CHECK, isRepeat, NETWORK_FAULT } from '../core/transport';
import type { Fields, LoginResult } from '../core/types';
import type { Field, Marked, View } from './types';
import { fieldRules, isPhone } from './validation';

const BUSY = 'disable';
const ACTIVE = 'qLog__Active';
const TIP_MS = 2000;

const markOf = (element: Element): string => element.getAttribute('data-sdkDom') ?? '';

export const rowOf = (element: Element): HTMLElement => element.closest('.krvLogin__row')!;

function viewOf(el: HTMLElement): View {
  const marked = [...el.querySelectorAll('[data-sdkDom]')];
  return { el, children: Object.fromEntries(marked.map((child) => [markOf(child), child])) };
}

export class LoginViews {
  /** The views by name, and the tips `warn` and `success`. */
  readonly container: Partial<Record<string, View>> = {};
  root: HTMLElement | undefined;
  tabName = '';
  pageChildren: Marked = {};
  /** Counts the view displays: an answer to an earlier display must not act on the present one. */
  display = 0;
  /** The phone number typed last, which each view shows again. */
  phone = '';
  private pageView: HTMLElement | undefined;
  private readonly askedAt: Partial<Record<Operation, number>> = {};
  private tipTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly jsSDK: LoginSDK) {}

  /** Takes over the panel's markup, once it stands in the page. */
  take(root: HTMLElement): void {
    this.root = root;
    for (const el of root.children as HTMLCollectionOf<HTMLElement>) {
      const tip = markOf(el) === 'warning' ? 'warn' : 'success';
      this.container[el.getAttribute('data-SDKpage') ?? tip] = viewOf(el);
    }
  }

  /** Shows a view. All its fields are empty but the phone number. */
  show(name: string): void {
    const { el, children } = this.container[name]!;
    // Nothing that was typed stays behind in a hidden view, a password least of all.
    for (const input of this.root!.querySelectorAll('input')) input.value = '';
    for (const active of this.root!.querySelectorAll(`.${ACTIVE}`)) active.classList.remove(ACTIVE);
    el.classList.add(ACTIVE);
    this.root!.setAttribute('data-showPage', name);
    this.display++;
    this.tabName = name;
    this.pageView = el;
    this.pageChildren = children;
    if (children.password) children.password.type = 'password';
    if (children.phone) children.phone.value = this.phone;
  }

  /** Makes the panel as high as the shown view. */
  setHeight(): void {
    const height = this.pageView?.offsetHeight;
    this.root!.style.height = height ? `${height}px` : 'auto';
  }

  /** Runs a step later, unless the pupil has left the view by then. */
  later(ms: number, step: () => void): void {
    const { display } = this;
    setTimeout(() => display === this.display && step(), ms);
  }

  /**
   * Returns nothing when the exchange has failed; the pupil has been told by then.
   * A refusal always comes with a text to show.
   */
  async ask(operation: Operation, args: Fields): Promise<LoginResult | undefined> {
    // The core refuses a double click as if the network had failed. The answer to the first click must stay in sight.
    const isDoubleClick = isRepeat(Date.now(), this.askedAt[operation]);
    if (!isDoubleClick) this.askedAt[operation] = Date.now();
    try {
      const answer = await this.jsSDK[operation](args);
      const lacksText = !answer.errstr && answer.errNo !== 0 && answer.errNo !== CODE_CHECK;
      return lacksText ? { ...answer, errstr: NETWORK_FAULT } : answer;
    } catch (failure) {
      // The core rejects with a record. An error comes from a listener of the page.
      if (failure instanceof Error) throw failure;
      if (!isDoubleClick) this.warningMsg(NETWORK_FAULT);
      return undefined;
    }
  }

  log(step: string): void {
    this.jsSDK.fire('log', step);
  }

  valueOfField(field: Field): string {
    return this.pageChildren[field]?.value ?? '';
  }

  /** Enables the submit button if all fields are valid, and returns whether they are. */
  dataCheck(): boolean {
    let areValid = true;
    for (const [field, rule] of Object.entries(fieldRules)) {
      const input = this.pageChildren[field as Field];
      if (!input) continue;
      areValid &&= rule(input.value);
      rowOf(input)
        .querySelector('.krvLogin__icon-close')
        ?.classList.toggle(ACTIVE, input.value !== '');
    }
    const { phone, button } = this.pageChildren;
    if (button) button.disabled = !areValid || this.isBusy;
    if (phone) this.phone = phone.value;
    return areValid;
  }

  /** Returns whether the view's phone number is valid, if it asks for one, and warns the pupil if it is not. */
  checkPhone(): boolean {
    if (!this.pageChildren.phone) return true;
    const phone = this.valueOfField('phone');
    if (!isPhone(phone)) this.warningMsg(phone ? '手机号格式不正确' : '请输入手机号');
    return isPhone(phone);
  }

  /** Whether a submission is under way. */
  get isBusy(): boolean {
    return Boolean(this.pageChildren.button?.classList.contains(BUSY));
  }

  setButton({ isEnabled, isBusy = false }: { isEnabled: boolean; isBusy?: boolean }): void {
    const { button } = this.pageChildren;
    if (!button) return;
    button.disabled = !isEnabled;
    button.classList.toggle(BUSY, isBusy);
  }

  blurInputs(): void {
    if (document.activeElement instanceof HTMLInputElement) document.activeElement.blur();
  }

  /** After a refusal, selects the refused text, unless the pupil types elsewhere by now. */
  returnTo(field?: HTMLInputElement): void {
    if (document.activeElement instanceof HTMLInputElement) return;
    field?.focus();
    field?.select();
  }

  warningMsg(text?: string): void {
    this.showTip('warn', text);
  }

  successMsg(text: string): void {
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
