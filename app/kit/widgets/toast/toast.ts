// A line at the bottom of the page or of one of its parts. It disappears by itself.
import { showMarkup } from '../../markup';
import { define } from '../base/registry';
import { coinIcon, loopHighLight } from '../coin/coin';
import './toast.css';

export interface ToastOptions {
  /** Text may carry formatting. */
  content?: string | Node;
  container?: Element | null;
  /** Milliseconds. */
  duration?: number;
  /** 1 in a live room, 2 in a playback. */
  type?: 1 | 2;
}

const looks = { 1: 'showZB', 2: 'showHF' } as const;

/** The timer that hides each element. */
const ends = new WeakMap<Element, number>();

const takeAway = (element: Element): void => element.classList.remove(...Object.values(looks));

export function show({ content = '', container, duration = 5000, type = 1 }: ToastOptions = {}): void {
  // Without a container each toast has an element of its own.
  const present = container?.querySelector<HTMLElement>(':scope > .live-toast');
  const element = present ?? Object.assign(document.createElement('div'), { className: 'live-toast', id: 'liveToast' });
  if (!present) {
    element.setAttribute('role', 'status');
    (container ?? document.body).append(element);
    // The browser animates a new element only if it has been laid out before.
    element.getBoundingClientRect();
  }
  if (content instanceof Node) element.replaceChildren(content);
  else showMarkup(element, content);
  takeAway(element);
  element.classList.add(looks[type]);
  clearTimeout(ends.get(element));
  ends.set(
    element,
    window.setTimeout(() => takeAway(element), duration),
  );
}

/** What the pupil is praised for, and the coins for it. */
export function showCredit(
  { container }: Pick<ToastOptions, 'container'>,
  comment?: string,
  score?: number | string,
): void {
  if (!comment || !Number(score)) return;
  const line = document.createElement('span');
  line.append(`${comment} `, Object.assign(coinIcon(), { id: 'toastIcon' }), `x${score}`);
  show({ container, content: line });
  loopHighLight('#toastIcon', 0.4);
}

export function hide(): void {
  for (const element of document.querySelectorAll('[id=liveToast]')) takeAway(element);
}

define('win-common:widget/components/toast/toast', () => ({ show, showCredit, hide }));
