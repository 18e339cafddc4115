import type { Pipe } from '../browser/pipe';
import type { CaptureOptions } from '../types';
import type { Window } from './window';

/** A page that hangs gives no picture. */
const LONGEST_MS = 10_000;
const DRAW_EVERY_MS = 150;

/** A picture of what a session shows: the window's document, or a page in it. */
export async function takePicture(
  pipe: Pipe,
  window: Window,
  session: string,
  { rect, type = 'png', quality }: CaptureOptions,
): Promise<Buffer> {
  const shell = await window.shellSession();
  // A window that is out of sight draws only for a picture of its own, and its pages only when it does.
  const drawing = setInterval(() => {
    if (window.isInSight()) return;
    pipe.tell('Page.captureScreenshot', { format: 'jpeg', quality: 0 }, shell);
  }, DRAW_EVERY_MS);
  let timer: NodeJS.Timeout | undefined;
  try {
    const { data } = await Promise.race([
      pipe.send('Page.captureScreenshot', { format: type, quality, clip: rect && { ...rect, scale: 1 } }, session),
      new Promise<never>((_, fail) => (timer = setTimeout(() => fail(new Error('no picture came')), LONGEST_MS))),
    ]);
    return Buffer.from(data, 'base64');
  } finally {
    clearInterval(drawing);
    clearTimeout(timer);
  }
}
