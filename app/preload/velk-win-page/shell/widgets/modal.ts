// Keeps the keyboard in a box that lies over the page: Tab stays within the box, and Escape presses its close button.
// When the box closes, the focus returns to where it was.
import type { ObjectDirective } from 'vue';

const open: HTMLElement[] = [];

/** Hidden pages may have open boxes as well. These are not connected. */
const topmost = (): HTMLElement | undefined => open.findLast((box) => box.isConnected);

const stopsIn = (box: HTMLElement): HTMLElement[] =>
  [...box.querySelectorAll<HTMLElement>('a, button, input, select, textarea, iframe, video, audio, [tabindex]')].filter(
    (one) => one.tabIndex >= 0 && !one.matches(':disabled') && one.checkVisibility({ visibilityProperty: true }),
  );

/**
 * Whether the element lies behind the box. A captcha does not: its script puts it over everything, and it keeps the
 * keys.
 */
const isBehind = (box: HTMLElement, element: Element | null): boolean =>
  !box.contains(element) && (element === document.body || Boolean(element?.closest('#app')));

function goRound(box: HTMLElement, event: KeyboardEvent): void {
  const stops = stopsIn(box);
  const [first, last] = event.shiftKey ? [stops.at(-1), stops[0]] : [stops[0], stops.at(-1)];
  const { activeElement } = document;
  const isAtEnd = activeElement === last || (event.shiftKey && activeElement === box);
  if (!isAtEnd && box.contains(activeElement)) return;
  event.preventDefault();
  (first ?? box).focus();
}

function pressCross(box: HTMLElement): void {
  const crosses = [...box.querySelectorAll<HTMLElement>('[aria-label^=关闭]')];
  crosses.find((cross) => cross.checkVisibility())?.click();
}

function takeKey(event: KeyboardEvent): void {
  const [box, { activeElement }] = [topmost(), document];
  if (!box || event.isComposing) return;
  if (!box.contains(activeElement) && !isBehind(box, activeElement)) return;
  if (event.key === 'Tab') goRound(box, event);
  // If a list of choices is open, Escape closes only that.
  if (event.key === 'Escape' && !event.repeat && !box.querySelector('select:open, .pop-place')) pressCross(box);
}

// Listens before the page's elements do, since the video player lets no key event out.
document.addEventListener('keydown', takeKey, true);

// Key events stay within a framed page, so a Tab that leaves it is noticed only by the focus.
document.addEventListener('focusin', ({ target }) => {
  const box = topmost();
  const element = target as HTMLElement;
  if (box && isBehind(box, element) && element.matches(':focus-visible')) (stopsIn(box)[0] ?? box).focus();
});

/** Keeps the keyboard in the box until the returned function is called. */
export function openModal(box: HTMLElement): () => void {
  const before = document.activeElement;
  open.push(box);
  box.tabIndex = -1;
  // Otherwise the next key press would go to the button that has opened the box, and open a second one.
  box.focus();
  return () => {
    open.splice(open.indexOf(box), 1);
    const isLeft = document.activeElement === document.body || box.contains(document.activeElement);
    if (isLeft && before instanceof HTMLElement) before.focus({ preventScroll: true });
  };
}

const releases = new WeakMap<HTMLElement, () => void>();

/** `v-modal` on the box of a dialog. */
export const vModal: ObjectDirective<HTMLElement> = {
  mounted: (box) => void releases.set(box, openModal(box)),
  beforeUnmount: (box) => releases.get(box)?.(),
};
