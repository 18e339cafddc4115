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

/** Loads an element. Loading would pause it and reset its speed, so this restores both. */
export async function loadAnew(element: HTMLMediaElement, source: string): Promise<void> {
  const { paused, playbackRate } = element;
  element.src = source;
  element.playbackRate = playbackRate;
  if (!paused) await element.play();
}

/**
 * Call it for an element that has just got its address. In a hidden view or a minimised window the browser does not
 * load media until the page has played some, but a class must be heard there as well.
 */
export function loadEvenUnseen(element: HTMLMediaElement): void {
  if (!document.hidden || hasPlayed) return;
  (silence ??= playSilence())
    .then(() => {
      const source = element.getAttribute('src');
      return source && element.readyState === element.HAVE_NOTHING ? loadAnew(element, source) : undefined;
    })
    .catch((error: Error) => write('media of a hidden page', error.message));
}
