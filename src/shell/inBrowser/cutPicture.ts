import type { CaptureOptions, Rect } from '../types';
import { toBytes, toText } from './base64';

/** Cuts a picture, both as Base64. `rect` is in the picture's pixels; what lies beyond the edges is left out. */
export async function cutPicture(
  picture: string,
  rect: Rect,
  { type, quality }: Pick<CaptureOptions, 'type' | 'quality'>,
): Promise<string> {
  const whole = await createImageBitmap(new Blob([toBytes(picture)]), { colorSpaceConversion: 'none' });
  const within = (edge: number, end: number): number => Math.min(Math.max(0, Math.round(edge)), end);
  const [left, right] = [rect.x, rect.x + rect.width].map((x) => within(x, whole.width));
  const [top, bottom] = [rect.y, rect.y + rect.height].map((y) => within(y, whole.height));
  if (left >= right || top >= bottom) throw new Error('nothing of the page lies in that part');
  const canvas = new OffscreenCanvas(right - left, bottom - top);
  canvas.getContext('2d')!.drawImage(whole, -left, -top);
  const part = await canvas.convertToBlob({ type: `image/${type}`, quality: quality && quality / 100 });
  return toText(new Uint8Array(await part.arrayBuffer()));
}
