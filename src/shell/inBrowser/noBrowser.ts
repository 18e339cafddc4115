// A window of the client is no browser's to its pupil, but it lies in one: what the pages in it leave to that browser opens
// windows of its own over the class, or loads the window's document anew, which ends it with all its pages.
import { nameOf } from './keys';

/** Held with Ctrl: a new window or tab, downloads, history, print, source and search, a zoom, the window's end or reload. */
const WITH_CTRL = /^([FGHJNPRTUW]|Minus|Equal|Numpad(Add|Subtract))$/;
/** Held with Shift, too: developer tools, bookmarks, settings. */
const WITH_SHIFT = /^([CIO]|Delete)$/;

function isKeyOfBrowser(event: KeyboardEvent): boolean {
  const { code, altKey, ctrlKey, metaKey, shiftKey } = event;
  if (altKey) return false;
  // There Ctrl is for editing, and the command key for what every program does with it.
  if (navigator.platform.startsWith('Mac')) return metaKey && code === 'KeyR';
  // Some keyboards have keys of their own for a browser.
  if (/^(F\d+|Browser\w+)$/.test(code)) return true;
  if (code === 'Escape') return shiftKey;
  return ctrlKey && (WITH_CTRL.test(nameOf(event)) || (shiftKey && WITH_SHIFT.test(nameOf(event))));
}

/** Its menu has what a pupil needs only where there is something to paste into. */
const isField = (target: EventTarget | undefined): boolean =>
  target instanceof HTMLElement && (target.isContentEditable || target.matches('input, textarea'));

const refuse = (event: Event): void => event.preventDefault();

/** Ctrl and the wheel would enlarge the whole window, beyond its edges. */
function refuseZoom({ ctrlKey }: KeyboardEvent | MouseEvent): void {
  // Pages scroll less smoothly while somebody may refuse it.
  if (ctrlKey) addEventListener('wheel', refuse, { capture: true, passive: false });
  else removeEventListener('wheel', refuse, true);
}

/** For every document of a window, also a stranger's: the one with the keys or under the mouse decides. Pages hear it all. */
export function keepBrowserOut(): void {
  addEventListener('keydown', (event) => isKeyOfBrowser(event) && event.preventDefault(), true);
  addEventListener('contextmenu', (event) => isField(event.composedPath()[0]) || event.preventDefault(), true);
  for (const name of ['keydown', 'keyup', 'mousemove', 'wheel'] as const) {
    addEventListener(name, refuseZoom, { capture: true, passive: true });
  }
}
