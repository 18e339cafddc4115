// This is a file of its own because its tables are large: it is loaded with the first local page.
import { contentType, lookup } from 'mime-types';
import { readPart } from './fileAnswer';

/** The text of a page that names its encoding. Older course-ware is often written in GBK. */
const NAMES_ENCODING = /<meta\b[^>]*\bcharset\b/i;
/** Browsers look for that in the first 1024 bytes, and beyond them as long as the page's head lasts. */
const BEGINNING = 16 * 1024;

function isUtf8(beginning: Buffer): boolean {
  try {
    // The last letter may be cut.
    new TextDecoder('utf-8', { fatal: true }).decode(beginning, { stream: true });
    return true;
  } catch {
    return false;
  }
}

/**
 * Returns the content type for a file, or undefined if its name does not tell it. An encoding in there would outdo the
 * one that the page itself names, and so would it for scripts and styles, which have the encoding of their page. So it
 * is only for other texts in UTF-8, which the browser would not recognise.
 */
export async function mediaTypeOf(path: string): Promise<string | undefined> {
  const type = lookup(path) || undefined;
  const full = type && contentType(type);
  if (!full || full === type || type === 'text/javascript' || type === 'text/css') return type;
  const beginning = await readPart({ path, from: 0, length: BEGINNING });
  const isNamed = type === 'text/html' && NAMES_ENCODING.test(beginning.toString('latin1'));
  return isNamed || !isUtf8(beginning) ? type : full;
}
