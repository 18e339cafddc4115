import { ANSWERS, SOUND, USE_UP_CLICK } from './protocol';

/** Whether the document around this one has the same origin. The browser lets such documents play together. */
function isWithItsOwn(): boolean {
  try {
    return Boolean(parent.document);
  } catch {
    return false;
  }
}

/** What a page sends to itself to use up its click. No listener of the page hears it. */
const TO_ITSELF = '__usedUp';

/**
 * Lets the client use up the click that it gives this page. Otherwise the page could open the system's dialogs or fill
 * the screen for some seconds, and an address to which it goes by itself would count as the person's wish. A page can
 * pass a right on only after a click, and only once. The page can replace neither this function nor what it needs.
 */
function offerToUseUpClick(): void {
  const post = window.postMessage.bind(window);
  const options = Object.assign(Object.create(null) as object, { targetOrigin: '/', delegate: 'fullscreen' });
  Object.defineProperty(globalThis, USE_UP_CLICK, { value: () => post(TO_ITSELF, options) });
  addEventListener('message', (event) => event.data === TO_ITSELF && event.stopImmediatePropagation(), true);
}

/** Waits for the click that the client gives this document, so that its first script can already play sound. */
export function awaitSound(toHost: (text: string) => void): void {
  if (window.top === window) {
    offerToUseUpClick();
    // The browser has had the click since before this document, and passes it on before it answers anything. To name a
    // file is the quickest question that all documents can ask.
    return URL.revokeObjectURL(URL.createObjectURL(new Blob()));
  }
  if (isWithItsOwn()) return;
  // Only now can the client tell whose document the frame has got.
  const id = `${Math.random()}`;
  toHost(SOUND + id);
  const request = new XMLHttpRequest();
  request.open('GET', ANSWERS + id, false);
  try {
    request.send();
  } catch {
    // The frame is being left.
  }
}
