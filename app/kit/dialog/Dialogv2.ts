// The small modal dialog of the home window's pages and of the players: built at the first `show`, then reused.
import { showMarkup } from '../markup';
import { openModal } from '../modal';
import './dialog.css';

export interface DialogButton {
  text: string;
  className?: string;
  /** A click does not close the dialog; this function has to call `hide`. */
  fn?: (event: MouseEvent) => void;
}

/** Texts may carry formatting. */
export interface DialogOptions {
  container?: Element | string;
  /** A function is called again at every `show`. */
  mainContent?: string | (() => string);
  /** Every "%d" stands for the seconds that are left. */
  subContent?: string;
  className?: string;
  /** 1 is a confirmation, 2 asks before leaving, 3 counts down and closes, 4 shows only `content`. */
  type?: number;
  onBtn?: DialogButton[];
  content?: string;
  /** Seconds. */
  duration?: number;
  /** Counts down whatever the type. */
  autoTime?: boolean;
  hasCloseBtn?: boolean;
  hasLayer?: boolean;
  /** Runs instead of `hide` when the close mark is clicked, and also when a countdown ends. */
  closeCallback?: (event?: MouseEvent) => void;
  zIndex?: number;
}

const buttonLooks: Partial<Record<number, string>> = { 1: 'go-relogin', 2: 'go-out' };

function add(parent: Element, className: string, tag: 'div' | 'a' = 'div'): HTMLElement {
  return parent.appendChild(Object.assign(document.createElement(tag), { className }));
}

/** A link without an address takes neither focus nor keys by itself. */
function asButton(element: HTMLElement, act: (event: MouseEvent) => void): HTMLElement {
  element.setAttribute('role', 'button');
  element.tabIndex = 0;
  element.addEventListener('click', act);
  element.addEventListener('keydown', ({ key }) => ['Enter', ' '].includes(key) && element.click());
  return element;
}

export class Dialogv2 {
  /** Set from the first `show` on. */
  dialogWrap?: HTMLElement;
  /** The tag around the remaining seconds. */
  protected readonly secondTag: 'span' | 'i' = 'span';
  private readonly duration: number;
  private timer?: number;
  private release?: () => void;

  constructor(private readonly param: DialogOptions = {}) {
    this.duration = typeof param.duration === 'number' ? param.duration : 3;
  }

  show(): void {
    const { mainContent, type, autoTime } = this.param;
    const wrap = (this.dialogWrap ??= this.build());
    if (typeof mainContent === 'function') showMarkup(this.part('mainMsg'), mainContent());
    if (type === 3 || autoTime) this.interval();
    wrap.classList.add('show');
    this.release ??= openModal(this.part('quit-dialog'));
  }

  hide(): void {
    clearInterval(this.timer);
    this.dialogWrap?.classList.remove('show');
    this.release?.();
    this.release = undefined;
  }

  /** Replaces only texts that the dialog was created with. */
  changeContent(texts?: { mainContent?: string; subContent?: string }): false | undefined {
    if (!texts || !this.dialogWrap) return false;
    if (texts.subContent && this.param.subContent) showMarkup(this.part('subMsg'), texts.subContent);
    if (texts.mainContent && this.param.mainContent) showMarkup(this.part('mainMsg'), texts.mainContent);
  }

  protected countedDown(): void {
    this.param.closeCallback?.call(undefined);
    this.hide();
  }

  protected part(className: string): HTMLElement {
    return this.dialogWrap!.querySelector(`.${className}`)!;
  }

  protected build(): HTMLElement {
    const { container, mainContent = '', subContent, className = '', onBtn = [], content = '', zIndex } = this.param;
    const type = this.param.type || 1;
    const place = typeof container === 'string' ? document.querySelector(container) : container;
    const wrap = (this.dialogWrap = add(place ?? document.body, 'quit-dialog-wrap'));
    if (zIndex) wrap.style.zIndex = String(zIndex);
    const box = add(wrap, `quit-dialog ${className}`.trim());
    box.setAttribute('role', 'dialog');
    add(wrap, 'quit-layer');

    const { closeCallback: close = () => this.hide() } = this.param;
    asButton(add(box, 'icon-close'), close).setAttribute('aria-label', '关闭');
    const body = add(box, 'mian-type');
    showMarkup(add(body, 'mainMsg'), typeof mainContent === 'string' ? mainContent : '');
    add(body, 'subMsg');
    this.replaceSecond(this.duration);
    const buttons = add(body, 'btn-content');
    for (const { text, className, fn } of onBtn) {
      const button = add(buttons, ['btn-base', buttonLooks[type], className].filter(Boolean).join(' '), 'a');
      showMarkup(button, text);
      asButton(button, (event) => wrap.classList.contains('show') && fn?.(event));
    }
    showMarkup(add(box, 'wrap-content'), content);

    const hidden = {
      subMsg: !subContent,
      'btn-content': onBtn.length === 0,
      'icon-close': this.param.hasCloseBtn === false,
      'quit-layer': this.param.hasLayer === false,
      'wrap-content': !content,
      'mian-type': type === 4,
    };
    for (const [name, isHidden] of Object.entries(hidden)) this.part(name).classList.toggle('hide', isHidden);
    return wrap;
  }

  private replaceSecond(seconds: number): void {
    const message = this.part('subMsg');
    const marker = `<${this.secondTag} role="timer">${seconds}</${this.secondTag}>`;
    // `showMarkup` removes classes, so the markers get theirs afterwards.
    showMarkup(message, (this.param.subContent ?? '').replaceAll('%d', marker));
    for (const shown of message.querySelectorAll('[role=timer]')) shown.className = 'second-color';
  }

  private interval(): void {
    let count = Math.trunc(this.duration);
    this.replaceSecond(this.duration);
    clearInterval(this.timer);
    this.timer = window.setInterval(() => {
      if (count > 0) this.replaceSecond(--count);
      if (count !== 0) return;
      this.countedDown();
    }, 1000);
  }
}
