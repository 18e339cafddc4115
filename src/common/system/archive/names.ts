// A name in an archive is UTF-8 if it is marked as UTF-8 or can be read as UTF-8. All others come from a Chinese
// Windows, and are GBK.
import { isUtf8 } from 'node:buffer';
import { Header } from 'tar';
import { type Entry, getFileNameLowLevel } from 'yauzl';

const decode = (name: Buffer): string => (isUtf8(name) ? name.toString() : new TextDecoder('gbk').decode(name));

const UTF8_MARK = 0x800;

export function zipName({ generalPurposeBitFlag: flags, fileNameRaw, extraFields }: Entry): string {
  // This differs from the bytes if the entry contains its name a second time, in UTF-8.
  const told = getFileNameLowLevel(flags | UTF8_MARK, fileNameRaw, extraFields, true);
  const isMarked = (flags & UTF8_MARK) !== 0 || told !== fileNameRaw.toString();
  // This must come after decoding, since one half of a GBK letter may look like a backslash.
  return (isMarked ? told : decode(fileNameRaw)).replaceAll('\\', '/');
}

export const TAR_BLOCK = 512;

/** Returns bytes as text with one letter for each byte, up to the first zero. */
const field = (bytes: Buffer, start = 0, length = bytes.length): string =>
  bytes.toString('latin1', start, start + length).split('\0', 1)[0];

/**
 * Returns the name of a tar entry from the blocks before its content. Its header is the last of them. If the name is
 * long, its blocks come first.
 */
export function tarName(blocks: Buffer): string {
  const last = blocks.length - TAR_BLOCK;
  const prefix = field(blocks, last + 257, 6) === 'ustar' ? field(blocks, last + 345, 155) : '';
  let name = (prefix && `${prefix}/`) + field(blocks, last, 100);
  for (let at = 0; at < last;) {
    const { type, size = 0 } = new Header(blocks, at);
    const body = blocks.subarray(at + TAR_BLOCK, at + TAR_BLOCK + size);
    if (type === 'NextFileHasLongPath' || type === 'OldGnuLongPath') name = field(body);
    if (type === 'ExtendedHeader' || type === 'OldExtendedHeader') {
      // The other records in this header may contain zeros.
      name = /(?:^|\n)\d+ path=([^\n\0]+)/.exec(body.toString('latin1'))?.[1] ?? name;
    }
    at += TAR_BLOCK * (1 + Math.ceil(size / TAR_BLOCK));
  }
  return decode(Buffer.from(name, 'latin1'));
}
