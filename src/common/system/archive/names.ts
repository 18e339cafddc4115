// Names in an archive are UTF-8 or, from a Chinese Windows and many back ends, GBK. Not every archive says which.
import { isUtf8 } from 'node:buffer';
import { Header } from 'tar';
import { type Entry, getFileNameLowLevel } from 'yauzl';
import { decodeName } from '@/utils/decodeName';

const UTF8_MARK = 0x800;

/** The numbers by which a zip says that it was made on DOS or Windows. */
const WINDOWS = [0, 10, 11, 14];

/** Returns the name of an entry that is marked as UTF-8, or that contains its name a second time, in UTF-8. */
function markedName({ generalPurposeBitFlag: flags, fileNameRaw, extraFields }: Entry): string | undefined {
  // A second name comes out whether the first one is read as UTF-8 or not. Otherwise only ASCII reads the same.
  const [name, other] = [UTF8_MARK, 0].map((mark) => getFileNameLowLevel(mark, fileNameRaw, extraFields, true));
  return flags & UTF8_MARK || name === other ? name : undefined;
}

function isValidGbk(bytes: Buffer): boolean {
  try {
    new TextDecoder('gbk', { fatal: true }).decode(bytes);
    return true;
  } catch {
    return false;
  }
}

/**
 * Returns the names of all entries of a zip. Those without a mark are judged together, since a single one may not tell:
 * "图片" in GBK is valid UTF-8, too.
 */
export function zipNames(entries: readonly Entry[]): string[] {
  const marked = entries.map(markedName);
  const unmarked = entries.filter((_, index) => marked[index] === undefined);
  const lines = Buffer.from(unmarked.map(({ fileNameRaw }) => fileNameRaw.toString('latin1')).join('\n'), 'latin1');
  const isFromWindows = unmarked.every(({ versionMadeBy }) => WINDOWS.includes(versionMadeBy >> 8));
  const isGbk = !isUtf8(lines) || (isFromWindows && isValidGbk(lines));
  const decoder = new TextDecoder(isGbk ? 'gbk' : 'utf-8');
  const names = entries.map(({ fileNameRaw }, index) => marked[index] ?? decoder.decode(fileNameRaw));
  // This must come after decoding, since one half of a GBK letter may look like a backslash.
  return names.map((name) => name.replaceAll('\\', '/'));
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
  return decodeName(Buffer.from(name, 'latin1'));
}
