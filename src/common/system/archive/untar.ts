import { closeSync } from 'node:fs';
import { createGunzip } from 'node:zlib';
import { Parser, type ReadEntry } from 'tar';
import type { Job } from './jobs';
import { type Outlet, writeAll } from './outlet';
import { chunkSize, pour } from './pour';

const files = new Set(['File', 'OldFile', 'ContiguousFile']);
const folders = new Set(['Directory', 'GNUDumpDir']);

/** The parser hands on what it is given at once, down to the disk, so that nothing piles up; its errors are thrown. */
export async function untar({ archive, kind }: Job & { do: 'unpack' }, outlet: Outlet): Promise<void> {
  let open: number | undefined;
  const close = (): void => {
    if (open !== undefined) closeSync(open);
    open = undefined;
  };
  const refuse = (entry: ReadEntry): never => {
    throw new Error(`The archive holds a link or a device: ${entry.path}`);
  };
  const take = (entry: ReadEntry): void => {
    outlet.admit(entry.size);
    if (folders.has(entry.type)) {
      outlet.addFolder(entry.path);
      entry.resume();
      return;
    }
    if (!files.has(entry.type)) refuse(entry);
    const file = (open = outlet.open(entry.path));
    entry.on('data', (chunk: Buffer) => writeAll(file, chunk));
    entry.on('end', close);
  };
  const parser = new Parser({ strict: true, onReadEntry: take });
  parser.on('ignoredEntry', refuse);
  parser.on('error', (error: Error) => {
    throw error;
  });
  try {
    await pour(
      { path: archive },
      kind === 'tgz' ? createGunzip({ chunkSize }) : null,
      (chunk) => void parser.write(chunk),
    );
    parser.end();
  } finally {
    close();
  }
}
