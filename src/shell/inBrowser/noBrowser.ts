// A window of the client is no browser's to its pupil, but it lies in one: what the pages in it leave to that browser opens
// windows of its own over the class, or loads the window's document anew, which ends it with all its pages.

/**
 * With Ctrl: all, copy, paste, cut, again, undo; a text's bold and italic. Where nobody underlines, that key asks the browser
 * for the page's source, and the box in which it refuses leads into it.
 */
const EDITING = /^[ABCIVXYZ]$/;
/** With Shift, too: paste as plain text, redo. */
const EDITING_WITH_SHIFT = /^[VZ]$/;
/** Keys with a name that would change the browser's tab; the others move in a text or change it. */
const NAMED = /^(Tab|Page\w+)$/;

/** Whether a key that is held with Ctrl is for the text that somebody writes. */
export function isForEditing({ key, keyCode, shiftKey }: KeyboardEvent): boolean {
  if (key.length > 1) return !NAMED.test(key) && !(shiftKey && key === 'Delete');
  // As the browser does, it goes by the letter that the layout gives to the key, or a Latin one where it gives another.
  return key === ' ' || (shiftKey ? EDITING_WITH_SHIFT : EDITING).test(String.fromCharCode(keyCode));
}

function isKeyOfBrowser(event: KeyboardEvent): boolean {
  const { key, code, altKey, ctrlKey, metaKey, shiftKey } = event;
  // There Ctrl is for editing, and the command key for what every program does with it.
  if (navigator.platform.startsWith('Mac')) return metaKey && code === 'KeyR';
  // The desktop's own key for closing a window.
  if (altKey && key === 'F4') return false;
  // Some keyboards have keys of their own for a browser.
  if (/^(F\d+|Browser\w+)$/.test(key) || (shiftKey && key === 'Escape')) return true;
  // Both together write a letter on many keyboards.
  if (altKey !== ctrlKey) return altKey || !isForEditing(event);
  return false;
}

export const isField = (target: EventTarget | undefined): boolean =>
  target instanceof HTMLElement && (target.isContentEditable || target.matches('input, textarea'));

const refuse = (event: Event): void => event.preventDefault();

/** Ctrl and the wheel would enlarge the whole window, beyond its edges. */
function refuseZoom({ ctrlKey }: KeyboardEvent | MouseEvent): void {
  // Pages scroll less smoothly while somebody may refuse it.
  if (ctrlKey) addEventListener('wheel', refuse, { capture: true, passive: false });
  else removeEventListener('wheel', refuse, true);
}

/** The browser leaves this to the client: a class stays in full screen, a page's own ends. */
function leaveFullScreen(event: KeyboardEvent): void {
  if (event.key !== 'Escape' || !document.fullscreenElement) return;
  event.stopImmediatePropagation();
  void document.exitFullscreen();
}

/** For every document of a window, also a stranger's: the one with the keys or under the mouse decides. Pages hear it all. */
export function keepBrowserOut(): void {
  addEventListener('keydown', leaveFullScreen, true);
  addEventListener('keydown', (event) => isKeyOfBrowser(event) && event.preventDefault(), true);
  addEventListener('contextmenu', refuse, true);
  for (const name of ['keydown', 'keyup', 'mousemove', 'wheel'] as const) {
    addEventListener(name, refuseZoom, { capture: true, passive: true });
  }
}
