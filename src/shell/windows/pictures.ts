import type { Protocol } from 'devtools-protocol';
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
  if (!rect) return Buffer.from(await takeWhole(pipe, window, session, { format: type, quality }), 'base64');
  // The browser counts the place of a part twice for pages, which are frames with a process of their own.
  const [whole, { result }] = await Promise.all([
    takeWhole(pipe, window, session, { format: 'png', optimizeForSpeed: true }),
    pipe.send('Runtime.evaluate', { expression: 'devicePixelRatio' }, session),
  ]);
  const scale = Number(result.value);
  const [x, y, width, height] = [rect.x, rect.y, rect.width, rect.height].map((side) => side * scale);
  return Buffer.from(await window.ask('cut', whole, { x, y, width, height }, { type, quality }), 'base64');
}

async function takeWhole(
  pipe: Pipe,
  window: Window,
  session: string,
  options: Protocol.Page.CaptureScreenshotRequest,
): Promise<string> {
  const shell = await window.shellSession();
  // A window that is out of sight draws only for a picture of its own, and its pages only when it does.
  const drawing = setInterval(() => {
    if (window.isInSight()) return;
    pipe.tell('Page.captureScreenshot', { format: 'jpeg', quality: 0 }, shell);
  }, DRAW_EVERY_MS);
  let timer: NodeJS.Timeout | undefined;
  try {
    const { data } = await Promise.race([
      pipe.send('Page.captureScreenshot', options, session),
      new Promise<never>((_, fail) => (timer = setTimeout(() => fail(new Error('no picture came')), LONGEST_MS))),
    ]);
    return data;
  } finally {
    clearInterval(drawing);
    clearTimeout(timer);
  }
}
