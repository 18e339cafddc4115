import type { Protocol } from 'devtools-protocol';
import type { Pipe } from '../browser/pipe';
import type { CaptureOptions } from '../types';
import type { Window } from './window';

/** A hanging page never gives a picture. The call fails after this time. */
const LONGEST_MS = 10_000;
const DRAW_EVERY_MS = 150;

/** Takes a picture of what a session shows: the window's document, or a page in it. */
export async function takePicture(
  pipe: Pipe,
  window: Window,
  session: string,
  { rect, type = 'png', quality }: CaptureOptions,
): Promise<Buffer> {
  if (!rect) return Buffer.from(await takeWhole(pipe, window, session, { format: type, quality }), 'base64');
  // When it cuts a part out of a frame with a process of its own, as every page is, the browser adds the frame's place
  // twice. So the whole picture is taken and cut afterwards. Its way back into the browser takes the most time, and a
  // JPEG of the best quality has a third of the size.
  const [whole, { result }] = await Promise.all([
    takeWhole(pipe, window, session, { format: type, quality: 100, optimizeForSpeed: true }),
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
  // A hidden window draws only when a picture of the window itself is taken, and its pages draw only together with it.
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
