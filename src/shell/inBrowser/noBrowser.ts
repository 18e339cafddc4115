// To the pupil a window of the client is not a browser, but it runs in one. That browser acts on every key that a page
// does not refuse. It could open windows of its own over the class, or reload the window's document, which would end
// all pages in it.
import { type Hosts, may } from '../rights';
import { listenForGood } from './listening';
import { ownStanding } from './standing';

/**
 * Letters that edit text together with Ctrl: select all, bold, copy, italic, paste, cut, redo, undo. U for "underline"
 * is missing: outside of a text editor, the browser would show the page's source. It refuses that here, but with a box
 * through which one gets into the browser.
 */
const EDITING = /^[ABCIVXYZ]$/;
/** Letters that edit text together with Ctrl and Shift: paste as plain text, redo. */
const EDITING_WITH_SHIFT = /^[VZ]$/;
/** Keys with a name that change the browser's tab. All others move in a text or change it. */
const NAMED = /^(Tab|Page\w+)$/;

/** Whether a key that is pressed with Ctrl edits text. */
export function isForEditing({ key, keyCode, shiftKey }: KeyboardEvent): boolean {
  if (key.length > 1) return !NAMED.test(key) && !(shiftKey && key === 'Delete');
  // Like the browser, this goes by the letter that the keyboard's layout gives to the key, or by the Latin letter of
  // that key if the layout has another script.
  return key === ' ' || (shiftKey ? EDITING_WITH_SHIFT : EDITING).test(String.fromCharCode(keyCode));
}

function isKeyOfBrowser(event: KeyboardEvent): boolean {
  const { key, code, altKey, ctrlKey, metaKey, shiftKey } = event;
  // On macOS Ctrl edits text, and the command key does what it does in every program. Only "reload" has to be refused.
  if (navigator.platform.startsWith('Mac')) return metaKey && code === 'KeyR';
  // This is the desktop's own key for closing a window.
  if (altKey && key === 'F4') return false;
  // The "Browser" keys are special keys of some keyboards.
  if (/^(F\d+|Browser\w+)$/.test(key) || (shiftKey && key === 'Escape')) return true;
  // Ctrl and Alt together write a letter on many keyboards.
  if (altKey !== ctrlKey) return altKey || !isForEditing(event);
  return false;
}

export const isField = (target: EventTarget | undefined): boolean =>
  target instanceof HTMLElement && (target.isContentEditable || target.matches('input, textarea'));

const refuse = (event: Event): void => event.preventDefault();

/**
 * Ctrl and the mouse wheel would zoom the whole window beyond its edges. This has to listen all the time: Ctrl may be
 * pressed in another document, or while the wheel turns. Pages scroll as smoothly as without it, because the browser
 * waits only for the answer to the first event of a movement.
 */
function keepFromZooming(): void {
  const refuseZoom = (event: WheelEvent): void => void (event.ctrlKey && event.preventDefault());
  const options = { capture: true, passive: false };
  addEventListener('wheel', refuseZoom, options);
  // The browser learns of such a listener only if it can draw the document already. So another one follows.
  requestAnimationFrame(() => document.addEventListener('wheel', refuseZoom, options));
}

/** The browser leaves Escape to the client: it ends the full screen of a page, but not that of a class. */
function leaveFullScreen(event: KeyboardEvent): void {
  if (event.key !== 'Escape' || !document.fullscreenElement) return;
  event.stopImmediatePropagation();
  void document.exitFullscreen();
}

/**
 * Two fingers on a screen would enlarge the whole window beyond its edges. What a page says itself about touches counts
 * before this, so that pupils can draw with a finger.
 */
function keepFromPinching(): void {
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(':where(html) { touch-action: pan-x pan-y }');
  document.adoptedStyleSheets.push(sheet);
}

/**
 * Has to run in every document of a window, also in those of strangers and in those whose sandbox allows no scripts:
 * keys and clicks reach only the document that has the focus or lies under the mouse. Pages still get all of these
 * events.
 */
export function keepBrowserOut(): void {
  keepFromPinching();
  listenForGood(() => {
    addEventListener('keydown', leaveFullScreen, true);
    addEventListener('keydown', (event) => isKeyOfBrowser(event) && event.preventDefault(), true);
    addEventListener('contextmenu', refuse, true);
    keepFromZooming();
  });
}

/** How many letters of new addresses a stranger's frame may give itself within some time. */
const MOST_LETTERS = 500_000;
const WITHIN_MS = 10_000;

/**
 * A document can change its own address without loading anew, and the browser does nothing else while it passes a long
 * one on to all who have to know it. A stranger's frame that did so again and again would stop the class. Addresses of a
 * usual length never reach the limit, since the browser itself allows only some two hundred changes in this time.
 */
export function limitAddresses(hosts: Hosts): void {
  if (may(ownStanding(hosts), 'fillAddress')) return;
  let letters = 0;
  // Older browsers do not have this in every document.
  globalThis.navigation?.addEventListener('navigate', (event) => {
    const { sameDocument, url } = event.destination;
    if (!sameDocument) return;
    if (letters + url.length > MOST_LETTERS) return event.preventDefault();
    letters += url.length;
    setTimeout(() => (letters -= url.length), WITHIN_MS);
  });
}
