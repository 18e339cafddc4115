import { ANSWERS, SOUND } from './protocol';

/** Whether the document around this one has the same origin. The browser lets such documents play together. */
function isWithItsOwn(): boolean {
  try {
    return Boolean(parent.document);
  } catch {
    return false;
  }
}

/** Waits for the click that the client gives this document, so that its first script can already play sound. */
export function awaitSound(toHost: (text: string) => void): void {
  if (window.top === window) {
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
