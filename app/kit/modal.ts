// Keeps the keyboard in a box that lies over the page: Tab stays within the box, Escape closes it unless something
// is written there, and the page behind hears none of its keys. When the box closes, the focus returns to where it was.
import type { ObjectDirective } from 'vue';

/** The open boxes, each with what Escape does. */
const open: { box: HTMLElement; close: () => void }[] = [];

/** Hidden pages may have open boxes as well. These are not connected. */
const topmost = () => open.findLast(({ box }) => box.isConnected);

const stopsIn = (box: HTMLElement): HTMLElement[] =>
  [...box.querySelectorAll<HTMLElement>('a, button, input, select, textarea, iframe, video, audio, [tabindex]')].filter(
    (one) => one.tabIndex >= 0 && !one.matches(':disabled') && one.checkVisibility({ visibilityProperty: true }),
  );

/**
 * Whether the element lies behind the box, in an application of the page. A captcha does not: its script puts it over
 * everything, and it keeps the keys.
 */
const isBehind = (box: HTMLElement, element: Element | null): boolean =>
  !box.contains(element) && (element === document.body || Boolean(element?.closest('[data-v-app]')));

function goRound(box: HTMLElement, event: KeyboardEvent): void {
  const stops = stopsIn(box);
  const [first, last] = event.shiftKey ? [stops.at(-1), stops[0]] : [stops[0], stops.at(-1)];
  const { activeElement } = document;
  const isAtEnd = activeElement === last || (event.shiftKey && activeElement === box);
  if (!isAtEnd && box.contains(activeElement)) return;
  event.preventDefault();
  (first ?? box).focus();
}

/** Whether something is written in a field of the box, which would be lost if the box closed. */
const isWrittenIn = (box: HTMLElement): boolean =>
  [...box.querySelectorAll<HTMLElement & { value?: string }>(':read-write')].some(
    (field) => field.checkVisibility() && (field.value ?? field.textContent) !== '',
  );

function pressCross(box: HTMLElement): void {
  const crosses = [...box.querySelectorAll<HTMLElement>('[aria-label^=关闭]')];
  crosses.find((cross) => cross.checkVisibility())?.click();
}

/**
 * The keys that were pressed for a box. Their release is not for the page either, even if they have closed the box. A
 * key that was held before the box opened still reports its release to the page.
 */
const taken = new Set<string>();

function takeKey(event: KeyboardEvent): void {
  const [top, { activeElement }] = [topmost(), document];
  const isForBox = top && (top.box.contains(activeElement) || isBehind(top.box, activeElement));
  if (!event.repeat) taken[isForBox ? 'add' : 'delete'](event.code);
  if (!isForBox) return;
  const { box, close } = top;
  if (!box.contains(activeElement)) event.stopPropagation();
  // The browser gives this code to keys that an input method takes: there Escape cancels a word.
  if (event.isComposing || event.keyCode === 229) return;
  if (event.key === 'Tab') goRound(box, event);
  // If a list of choices is open, Escape closes only that.
  const isFree = !box.querySelector('select:open, .pop-place') && !isWrittenIn(box);
  if (event.key === 'Escape' && !event.repeat && isFree) close();
}

function takeRelease(event: KeyboardEvent): void {
  if (taken.has(event.code) && !topmost()?.box.contains(document.activeElement)) event.stopPropagation();
}

// Listens before the page's elements do, since the video player lets no key event out.
document.addEventListener('keydown', takeKey, true);
document.addEventListener('keyup', takeRelease, true);

/** Runs on the box, after its own elements have heard the key. */
function keepKey(event: KeyboardEvent): void {
  if (event.type === 'keydown' || taken.has(event.code)) event.stopPropagation();
}

// Key events stay within a framed page, so a Tab that leaves it is noticed only by the focus.
document.addEventListener('focusin', ({ target }) => {
  const box = topmost()?.box;
  const element = target as HTMLElement;
  if (box && isBehind(box, element) && element.matches(':focus-visible')) (stopsIn(box)[0] ?? box).focus();
});

/** Keeps the keyboard in the box until the returned function is called. By default Escape presses its close button. */
export function openModal(box: HTMLElement, close = (): void => pressCross(box)): () => void {
  const before = document.activeElement;
  const entry = { box, close };
  open.push(entry);
  for (const name of ['keydown', 'keyup'] as const) box.addEventListener(name, keepKey);
  box.tabIndex = -1;
  // Otherwise the next key press would go to the button that has opened the box, and open a second one.
  box.focus();
  return () => {
    open.splice(open.indexOf(entry), 1);
    const isLeft = document.activeElement === document.body || box.contains(document.activeElement);
    if (isLeft && before instanceof HTMLElement) before.focus({ preventScroll: true });
  };
}

const releases = new WeakMap<HTMLElement, () => void>();

/** `v-modal` on the box of a dialog. Its value, if there is one, runs at Escape; with false it does nothing. */
export const vModal: ObjectDirective<HTMLElement, (() => void) | false | undefined> = {
  mounted: (box, { value }) => void (value !== false && releases.set(box, openModal(box, value))),
  beforeUnmount: (box) => releases.get(box)?.(),
};
