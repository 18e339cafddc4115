import { h, shallowReactive } from 'vue';
import DialogBox from './DialogBox.vue';
import { mountAtEnd } from './mount';

/** All texts are markup. What comes from a service or a pupil goes through `escape` of lodash first. */
export interface DialogOptions {
  container?: Element | string;
  mainContent?: string | (() => string);
  /** Each "%d" shows the seconds that are left. */
  subContent?: string;
  className?: string;
  /** 1 asks to go on, 2 to leave; 3 counts down and closes itself; 4 shows nothing but `content`. */
  type?: 1 | 2 | 3 | 4;
  onBtn?: { text: string; fn?: () => unknown; className?: string }[];
  content?: string;
  /** Seconds. */
  duration?: number;
  /** Counts down whatever the type. */
  autoTime?: boolean;
  hasCloseBtn?: boolean;
  hasLayer?: boolean;
  closeOnLayer?: boolean;
  /** Called by the cross in place of closing, and when the countdown ends. */
  closeCallback?: () => unknown;
  zIndex?: number;
}

export class $Dialog {
  private readonly shown = shallowReactive({ main: '', sub: '' });
  private remove?: () => void;
  private countdown?: number;

  constructor(private readonly options: DialogOptions = {}) {}

  show(): void {
    const { container = document.body, mainContent = '', type, autoTime, closeCallback } = this.options;
    if (typeof mainContent === 'function') this.shown.main = mainContent();
    else if (!this.remove) this.shown.main = mainContent;
    let left = typeof this.options.duration === 'number' ? this.options.duration : 3;
    this.showSeconds(left);
    const parent = typeof container === 'string' ? document.querySelector(container) : container;
    const onClose = (): unknown => (closeCallback ? closeCallback() : this.hide());
    this.remove ??= mountAtEnd(
      () => h(DialogBox, { options: this.options, ...this.shown, onClose, onHide: () => this.hide() }),
      parent ?? document.body,
    );

    clearInterval(this.countdown);
    if (type !== 3 && !autoTime) return;
    this.countdown = window.setInterval(() => {
      if (--left > 0) return this.showSeconds(left);
      closeCallback?.();
      this.hide();
    }, 1000);
  }

  hide(): void {
    clearInterval(this.countdown);
    this.remove?.();
    this.remove = undefined;
  }

  /** Changes only lines that the dialog has. False when it does not show. */
  changeContent({ mainContent, subContent }: { mainContent?: string; subContent?: string } = {}): boolean {
    if (!this.remove) return false;
    if (subContent && this.shown.sub) this.shown.sub = subContent;
    if (mainContent && this.shown.main) this.shown.main = mainContent;
    return true;
  }

  private showSeconds(left: number): void {
    this.shown.sub = (this.options.subContent ?? '').replaceAll('%d', `<mark>${left}</mark>`);
  }
}
