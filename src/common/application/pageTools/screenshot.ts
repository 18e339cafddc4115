import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { APP_USER_THEME_CACHE_PATH } from '@/config/paths';
import type { HostView, HostWindow, Rect } from '@/shell';
import { folderFor, pagePath } from '@/common/system/file/pagePaths';
import { givenPath } from '@/common/system/file/guard';

export interface ScreenshotOptions {
  /** The part of the page to capture. Without it, the whole page is captured. */
  rect?: Rect | null;
  /** "JPEG" makes a JPEG, everything else a PNG. It is also the file's extension. */
  fileType?: string;
  /** A folder if it ends with a separator. Otherwise its last part is a file name, which is ignored. */
  saveTo?: string;
  fileName?: string;
}

export interface ImageOptions {
  /** Base64, with or without "data:image/...;base64," in front. */
  data?: string;
  fileType?: string;
  saveTo?: string;
  fileName?: string;
}

const punctuation = /[`~!@#$%^&*()_\-+=<>?:"{}|,./;'[\]·！￥…（）—《》？：“”【】、；‘，。]/g;

/** The name comes from a page, so it must not lead out of the folder. */
function nameOf(fileName: string | undefined, fileType: string): string {
  const name = fileName || `${Date.now()}${Math.random().toString(36).slice(2, 7)}`;
  const whole = `${name}.${fileType.toLowerCase()}`;
  if (/[/\\]/.test(whole)) throw new Error(`Not a file name: ${whole}`);
  return whole;
}

async function save(folder: string, name: string, bytes: Buffer): Promise<string> {
  const filePath = `${folder}/${name}`;
  await mkdir(join(filePath, '..'), { recursive: true });
  await writeFile(filePath, bytes);
  return filePath;
}

const HEAD = /^data:image\/[^,]+;base64,/;

/** The first bytes of JPEG, PNG, GIF, WebP and BMP files. */
const beginnings = ['\xff\xd8\xff', '\x89PNG', 'GIF8', 'RIFF', 'BM'];

/** Decodes a picture that a page sends in Base64, with or without "data:image/...;base64," in front. */
export const decodePicture = (text: string): Buffer => Buffer.from(text.replace(HEAD, ''), 'base64');

/** Also decodes a picture, but throws if the text is none. Without this check any text could be read as Base64. */
export function pictureOf(given: unknown): Buffer {
  const text = typeof given === 'string' ? given : '';
  const bytes = decodePicture(text);
  const begins = bytes.toString('latin1', 0, 4);
  const isPicture = HEAD.test(text) ? bytes.length > 0 : beginnings.some((beginning) => begins.startsWith(beginning));
  if (!isPicture) throw new Error('No picture to save');
  return bytes;
}

/** Captures a window's or view's page, or a part of it, into an image file. */
export async function getScreenShot(
  bwOrbv: Pick<HostWindow | HostView, 'page'>,
  opts: ScreenshotOptions = {},
): Promise<{ filePath: string; bufferData: Buffer }> {
  const { rect, fileType = 'JPEG', saveTo = APP_USER_THEME_CACHE_PATH, fileName } = opts;
  const name = nameOf(fileName, fileType);
  const [x, y, width, height] = rect ? [rect.x, rect.y, rect.width, rect.height].map(Math.round) : [];
  const bufferData = await bwOrbv.page.capture({
    ...(rect && { rect: { x, y, width, height } }),
    ...(fileType === 'JPEG' ? { type: 'jpeg', quality: 90 } : { type: 'png' }),
  });
  return { filePath: await save(folderFor(givenPath(saveTo), punctuation), name, bufferData), bufferData };
}

/** Saves an image that a page sends in Base64. The bytes are written as they are, whatever `fileType` says. */
export async function SaveImg(imgOpts: ImageOptions = {}): Promise<{ filePath: string; base64: string }> {
  const { data = '', fileType = 'JPEG', saveTo = APP_USER_THEME_CACHE_PATH, fileName } = imgOpts;
  const name = nameOf(fileName, fileType);
  const bytes = decodePicture(data);
  if (bytes.length === 0) throw new Error('No picture to save');
  return { filePath: await save(pagePath(saveTo), name, bytes), base64: data };
}
