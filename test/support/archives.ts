// Archives for tests that no honest program makes.
import { buffer } from 'node:stream/consumers';
import { Header } from 'tar';
import { ZipFile } from 'yazl';

export interface TestEntry {
  name: string;
  content?: string;
  /** What the entry says that it is; a file when absent. */
  link?: string;
}

const linkMode = 0o120777;

/** A zip archive. Names may be anything: the library only sees letters, which are put right afterwards. */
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
