// Whatever lies over the page keeps the keys: Tab goes round in it, Escape presses its cross, and after it the focus is
// back where it was.
import type { ObjectDirective } from 'vue';

const open: HTMLElement[] = [];

/** Pages that are kept out of sight may have one, too. */
const topmost = (): HTMLElement | undefined => open.findLast((box) => box.isConnected);

const stopsIn = (box: HTMLElement): HTMLElement[] =>
  [...box.querySelectorAll<HTMLElement>('a, button, input, select, textarea, iframe, video, audio, [tabindex]')].filter(
    (one) => one.tabIndex >= 0 && !one.matches(':disabled') && one.checkVisibility({ visibilityProperty: true }),
  );

/** Not so a captcha, which its script lays over everything: that has the keys to itself. */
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
  // An open list of choices closes by the same key.
  if (event.key === 'Escape' && !event.repeat && !box.querySelector('select:open, .pop-place')) pressCross(box);
}

// The video player lets no key out.
document.addEventListener('keydown', takeKey, true);

// A framed page keeps its keys to itself, so nobody sees the Tab that leaves it.
document.addEventListener('focusin', ({ target }) => {
  const box = topmost();
  const element = target as HTMLElement;
  if (box && isBehind(box, element) && element.matches(':focus-visible')) (stopsIn(box)[0] ?? box).focus();
});

/** Gives the box the keys, until the function that it returns is called. */
export function openModal(box: HTMLElement): () => void {
  const before = document.activeElement;
  open.push(box);
  box.tabIndex = -1;
  // Or the next press of a key would go to the button that has opened it, and open a second one.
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
