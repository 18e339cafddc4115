import { closeSync, openSync, readSync } from 'node:fs';
import { createGunzip } from 'node:zlib';
import { Parser, type ReadEntry } from 'tar';
import type { Job } from './jobs';
import { TAR_BLOCK, tarName } from './names';
import { type Outlet, writeAll } from './outlet';
import { chunkSize, pour } from './pour';

const files = new Set(['File', 'OldFile', 'ContiguousFile']);
const folders = new Set(['Directory', 'GNUDumpDir']);

/** More than the headers of any real entry. They are kept in memory. */
const mostHeaders = 4 * 1024 ** 2;

/**
 * The parser reads every name as UTF-8 and does not keep its bytes. So between the contents of two files, this class
 * hands it one block at a time and notes each block. When the parser reports an entry, the noted blocks are the headers
 * of that entry.
 */
class Feeder {
  private headers: Buffer[] = [];
  private size = 0;
  /** How many bytes of content are still to come. */
  private content = 0;

  constructor(private readonly parser: Parser) {
    parser.on('eof', () => (this.content = Infinity));
  }

  feed(chunk: Buffer): void {
    for (let at = 0; at < chunk.length;) {
      const piece = chunk.subarray(at, at + (this.content || TAR_BLOCK - (this.size % TAR_BLOCK)));
      at += piece.length;
      if (this.content > 0) this.content -= piece.length;
      else this.note(piece);
      this.parser.write(piece);
    }
  }

  /** Call this when the parser reports an entry. Returns the name of the entry. */
  begin({ path, startBlockSize }: ReadEntry): string {
    // The parser silently drops the name in an extended header if the name is not UTF-8, or if one of its letters is
    // split between two pieces.
    const isSure = this.size === TAR_BLOCK && !path.includes('\ufffd');
    const name = isSure ? path : tarName(Buffer.concat(this.headers));
    this.headers = [];
    this.size = 0;
    this.content = startBlockSize;
    return name;
  }

  private note(piece: Buffer): void {
    this.size += piece.length;
    if (this.size > mostHeaders) throw new Error('The archive is damaged: headers without an end');
    this.headers.push(piece);
  }
}

/** Some archives are compressed although they are called plain. */
function isPacked(archive: string): boolean {
  const start = Buffer.alloc(2);
  const file = openSync(archive, 'r');
  try {
    readSync(file, start);
  } finally {
    closeSync(file);
  }
  return start.readUInt16BE() === 0x1f8b;
}

/** The parser hands everything on at once, down to the disk, so memory does not fill up. It throws its errors. */
export async function untar({ archive, kind }: Job & { do: 'unpack' }, outlet: Outlet): Promise<void> {
  let open: number | undefined;
  const close = (): void => {
    const file = open;
    open = undefined;
    if (file !== undefined) outlet.close(file);
  };
  const refuse = (entry: ReadEntry): never => {
    throw new Error(`The archive holds a link or a device: ${entry.path}`);
  };
  const take = (entry: ReadEntry): void => {
    const name = feeder.begin(entry);
    outlet.admit(entry.size);
    if (folders.has(entry.type)) {
      outlet.addFolder(name);
      entry.resume();
      return;
    }
    if (!files.has(entry.type)) refuse(entry);
    const file = (open = outlet.open(name));
    entry.on('data', (chunk: Buffer) => writeAll(file, chunk));
    entry.on('end', close);
  };
  const parser = new Parser({ strict: true, onReadEntry: take });
  const feeder = new Feeder(parser);
  parser.on('ignoredEntry', refuse);
  parser.on('error', (error: Error) => {
    throw error;
  });
  try {
    const unpacker = kind === 'tgz' || isPacked(archive) ? createGunzip({ chunkSize }) : null;
    await pour({ path: archive }, unpacker, (chunk) => feeder.feed(chunk));
    parser.end();
  } finally {
    close();
  }
}
