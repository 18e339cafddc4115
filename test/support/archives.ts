// Makes archives that no honest program would make.
import { buffer } from 'node:stream/consumers';
import { Header } from 'tar';
import { ZipFile } from 'yazl';

export interface TestEntry {
  name: string;
  content?: string;
  /** Where the entry leads if it is a link. Without this it is a file. */
  link?: string;
}

const linkMode = 0o120777;

/** A zip archive. Names may be anything: the library gets harmless ones, which are replaced afterwards. */
export async function zipOf(entries: TestEntry[]): Promise<Buffer> {
  const zip = new ZipFile();
  const harmless = ({ name }: TestEntry, index: number): string => `${index}`.padEnd(Buffer.byteLength(name), '_');
  for (const [index, entry] of entries.entries()) {
    const options = entry.link === undefined ? {} : { mode: linkMode };
    zip.addBuffer(Buffer.from(entry.link ?? entry.content ?? ''), harmless(entry, index), options);
  }
  zip.end();
  let archive = (await buffer(zip.outputStream)).toString('latin1');
  for (const [index, entry] of entries.entries()) {
    archive = archive.replaceAll(harmless(entry, index), Buffer.from(entry.name).toString('latin1'));
  }
  return Buffer.from(archive, 'latin1');
}

/** A tar archive. */
export function tarOf(entries: (TestEntry & { type?: 'Link' | 'FIFO' })[]): Buffer {
  const blocks = entries.flatMap(({ name, content = '', link, type }) => {
    const header = Buffer.alloc(512);
    const kind = type ?? (link === undefined ? 'File' : 'SymbolicLink');
    const size = kind === 'File' ? Buffer.byteLength(content) : 0;
    new Header({ path: name, linkpath: link, type: kind, size, mode: 0o644, mtime: new Date(0) }).encode(header);
    const body = Buffer.alloc(Math.ceil(size / 512) * 512);
    body.write(content);
    return [header, body];
  });
  return Buffer.concat([...blocks, Buffer.alloc(1024)]);
}

/** A zip archive of one file whose name is not marked as UTF-8. It may be given as bytes. */
export async function unmarkedZipOf(given: string | Buffer, content: string): Promise<Buffer> {
  const name = Buffer.from(given);
  const archive = await zipOf([{ name: 'x'.repeat(name.length), content }]);
  const listed = archive.lastIndexOf('PK\x01\x02', undefined, 'latin1');
  for (const [flags, start] of [
    [6, 30],
    [listed + 8, listed + 46],
  ]) {
    archive.writeUInt16LE(archive.readUInt16LE(flags) & ~0x800, flags);
    name.copy(archive, start);
  }
  return archive;
}

/** An entry of a tar archive whose name is given as bytes. `place` says where in the entry the name stands. */
export function tarEntryOf(name: Buffer, content: string, place: 'header' | 'prefix' | 'long' | 'pax'): Buffer {
  const entry = (type: 'File' | 'NextFileHasLongPath' | 'ExtendedHeader', body: Buffer): Buffer => {
    const blocks = Buffer.alloc(512 + Math.ceil(body.length / 512) * 512);
    new Header({ path: '_', type, size: body.length, mode: 0o644, mtime: new Date(0) }).encode(blocks);
    const cut = place === 'prefix' ? name.lastIndexOf('/') : -1;
    name.subarray(cut + 1, cut + 101).copy(blocks);
    name.subarray(0, Math.max(cut, 0)).copy(blocks, 345);
    const sum = blocks
      .fill(' ', 148, 156)
      .subarray(0, 512)
      .reduce((total, byte) => total + byte, 0);
    blocks.write(`${sum.toString(8).padStart(6, '0')}\0`, 148);
    body.copy(blocks, 512);
    return blocks;
  };
  const file = entry('File', Buffer.from(content));
  if (place === 'long')
    return Buffer.concat([entry('NextFileHasLongPath', Buffer.concat([name, Buffer.alloc(1)])), file]);
  if (place !== 'pax') return file;
  return Buffer.concat([entry('ExtendedHeader', recordOf('path', name)), file]);
}

/** A record of an extended header. It begins with its own length. */
function recordOf(key: string, value: string | Buffer): Buffer {
  const line = ` ${key}=${Buffer.from(value).toString('latin1')}\n`;
  const length = line.length + String(line.length + String(line.length).length).length;
  return Buffer.from(length + line, 'latin1');
}

/** An entry of a tar archive whose name stands only in these records. Its header has question marks instead. */
export function extendedTarEntryOf(records: Record<string, string | Buffer>, content: string): Buffer {
  const body = Buffer.concat(Object.entries(records).map(([key, value]) => recordOf(key, value)));
  const blocks = Buffer.alloc(512 + Math.ceil(body.length / 512) * 512);
  new Header({ path: '_', type: 'ExtendedHeader', size: body.length, mode: 0o644, mtime: new Date(0) }).encode(blocks);
  body.copy(blocks, 512);
  return Buffer.concat([blocks, tarEntryOf(Buffer.from('???'), content, 'header')]);
}
