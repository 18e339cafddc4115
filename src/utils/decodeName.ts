import { isUtf8 } from 'node:buffer';

/** Returns a single file name as text. If the bytes are not UTF-8, they come from a Chinese Windows, and are GBK. */
export const decodeName = (bytes: Buffer): string =>
  isUtf8(bytes) ? bytes.toString() : new TextDecoder('gbk').decode(bytes);
