import { write } from '../pageConsole';

let silence: Promise<void> | undefined;
let hasPlayed = false;

/** A stream made in the page needs no loading. */
async function playSilence(): Promise<void> {
  const context = new AudioContext();
  const element = new Audio();
  element.srcObject = context.createMediaStreamDestination().stream;
  try {
    await element.play();
    hasPlayed = true;
  } finally {
    element.srcObject = null;
    await context.close();
  }
}

/**
 * For an element that has just got its address. In a hidden view or a minimised window the browser loads no media until
 * the page has played some, but a class has to be heard there too.
 */
export function loadEvenUnseen(element: HTMLMediaElement): void {
  if (!document.hidden || hasPlayed) return;
  (silence ??= playSilence())
    .then(() => {
      if (element.readyState > element.HAVE_NOTHING || !element.getAttribute('src')) return;
      const { paused } = element;
      element.load();
      return paused ? undefined : element.play();
    })
    .catch((error: Error) => write('media of a hidden page', error.message));
}
