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

/** Loading pauses an element and resets its speed: this keeps both as they were. */
export async function loadAnew(element: HTMLMediaElement, source: string): Promise<void> {
  const { paused, playbackRate } = element;
  element.src = source;
  element.playbackRate = playbackRate;
  if (!paused) await element.play();
}

/**
 * For an element that has just got its address. In a hidden view or a minimised window the browser loads no media until
 * the page has played some, but a class has to be heard there too.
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
