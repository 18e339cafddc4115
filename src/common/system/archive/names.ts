// Names in archives are UTF-8 where they say so or can be read so; all others come from a Chinese Windows, in GBK.
import { isUtf8 } from 'node:buffer';
import { Header } from 'tar';
import { type Entry, getFileNameLowLevel } from 'yauzl';

const decode = (name: Buffer): string => (isUtf8(name) ? name.toString() : new TextDecoder('gbk').decode(name));

const UTF8_MARK = 0x800;

export function zipName({ generalPurposeBitFlag: flags, fileNameRaw, extraFields }: Entry): string {
  // It differs from the bytes when the entry has its name once more, in UTF-8.
  const told = getFileNameLowLevel(flags | UTF8_MARK, fileNameRaw, extraFields, true);
  const isMarked = (flags & UTF8_MARK) !== 0 || told !== fileNameRaw.toString();
  // Only now: half of a GBK letter may look like a backslash.
  return (isMarked ? told : decode(fileNameRaw)).replaceAll('\\', '/');
}

export const TAR_BLOCK = 512;

/** Bytes as a text of one letter each, up to the first zero. */
const field = (bytes: Buffer, start = 0, length = bytes.length): string =>
  bytes.toString('latin1', start, start + length).split('\0', 1)[0];

/** The name of a tar entry from the blocks before its content: its header last, before it those of a long name. */
export function tarName(blocks: Buffer): string {
  const last = blocks.length - TAR_BLOCK;
  const prefix = field(blocks, last + 257, 6) === 'ustar' ? field(blocks, last + 345, 155) : '';
  let name = (prefix && `${prefix}/`) + field(blocks, last, 100);
  for (let at = 0; at < last;) {
    const { type, size = 0 } = new Header(blocks, at);
    const body = blocks.subarray(at + TAR_BLOCK, at + TAR_BLOCK + size);
    if (type === 'NextFileHasLongPath' || type === 'OldGnuLongPath') name = field(body);
    if (type === 'ExtendedHeader' || type === 'OldExtendedHeader') {
      // Other records may hold zeros.
      name = /(?:^|\n)\d+ path=([^\n\0]+)/.exec(body.toString('latin1'))?.[1] ?? name;
    }
    at += TAR_BLOCK * (1 + Math.ceil(size / TAR_BLOCK));
  }
  return decode(Buffer.from(name, 'latin1'));
}
