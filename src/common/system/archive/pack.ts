import { createReadStream, createWriteStream, readdirSync, readFileSync, statSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import type { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { createGzip } from 'node:zlib';
import { create } from 'tar';
import { ZipFile } from 'yazl';
import type { Job } from './jobs';

const MB = 1024 ** 2;

/** Files up to this size are read at once. */
const small = MB;
/** How many bytes of such files may wait in memory. Each file also needs the memory of its compressor. */
const mostWaiting = 16 * MB;
const compressorSize = 300_000;

interface Item {
  /** Path below the folder in which packing begins, with "/" on every system. */
  name: string;
  isFolder: boolean;
  size: number;
}

/** Returns files and folders, the outer ones first. Links are left out, since they may lead to files elsewhere. */
function itemsBelow(folder: string, prefix: string): Item[] {
  return readdirSync(join(folder, prefix), { withFileTypes: true }).flatMap((entry) => {
    const name = prefix + entry.name;
    if (entry.isDirectory()) return [{ name, isFolder: true, size: 0 }, ...itemsBelow(folder, `${name}/`)];
    if (!entry.isFile()) return [];
    const stats = statSync(join(folder, name), { throwIfNoEntry: false });
    return stats ? [{ name, isFolder: false, size: stats.size }] : [];
  });
}

function itemsOf({ source, contentOnly }: Job & { do: 'pack' }): { folder: string; items: Item[] } {
  const stats = statSync(source);
  if (contentOnly) return { folder: source, items: itemsBelow(source, '') };
  const [folder, name] = [dirname(source), basename(source)];
  const inside = stats.isDirectory() ? itemsBelow(folder, `${name}/`) : [];
  return { folder, items: [{ name, isFolder: stats.isDirectory(), size: stats.size }, ...inside] };
}

async function packZip(folder: string, items: Item[], archive: string): Promise<void> {
  const zip = new ZipFile();
  const output = zip.outputStream as Readable;
  const fail = (error: Error): void => void output.destroy(error);
  zip.on('error', fail);
  const written = pipeline(output, createWriteStream(archive, { highWaterMark: MB }));
  // Writing may fail while a file below waits for its turn. `Promise.race` then reports the error.
  written.catch(() => {});
  let waiting = 0;
  for (const { name, isFolder, size } of items) {
    const path = join(folder, name);
    if (isFolder) {
      zip.addEmptyDirectory(name);
    } else if (size === 0 || (size <= small && waiting < mostWaiting)) {
      waiting += size + compressorSize;
      zip.addBuffer(readFileSync(path), name);
    } else {
      // The file is opened when everything before it is written. If it is a log that has grown meanwhile, the new lines
      // are left out.
      const turn = new Promise<void>((done) => {
        zip.addReadStreamLazy(name, { size }, (give) => {
          done();
          give(null, createReadStream(path, { end: size - 1, highWaterMark: MB }).on('error', fail));
        });
      });
      await Promise.race([turn, written]);
      waiting = 0;
    }
  }
  zip.end();
  await written;
}

async function packTar(folder: string, items: Item[], archive: string, gzip: boolean): Promise<void> {
  const size = items.reduce((sum, item) => sum + item.size, 0);
  // The packer reads a leading "@" as the name of an archive whose content it should add.
  const names = items.map(({ name }) => (name.startsWith('@') ? `./${name}` : name));
  const options = { file: archive, cwd: folder, gzip, noDirRecurse: true };
  // In one step, many small files are packed several times as fast, but everything is held in memory.
  if (size <= mostWaiting) create({ ...options, sync: true }, names);
  else await create({ ...options, maxReadSize: MB }, names);
}

export async function pack(job: Job & { do: 'pack' }): Promise<void> {
  const { kind, source, archive } = job;
  if (kind === 'gzip') {
    await pipeline(createReadStream(source), createGzip({ chunkSize: MB }), createWriteStream(archive));
    return;
  }
  const { folder, items } = itemsOf(job);
  if (kind === 'zip') await packZip(folder, items, archive);
  else await packTar(folder, items, archive, kind === 'tgz');
}
