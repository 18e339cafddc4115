import { basename, extname } from 'node:path';
import { createGunzip } from 'node:zlib';
import type { Job } from './jobs';
import { type Outlet, writeAll } from './outlet';
import { chunkSize, pour } from './pour';

/** Unpacks the one file of a gzip archive. The file gets the name of the archive without its extension. */
export async function gunzip({ archive }: Job & { do: 'unpack' }, outlet: Outlet): Promise<void> {
  outlet.admit(0);
  const file = outlet.open(basename(archive, extname(archive)));
  try {
    await pour({ path: archive }, createGunzip({ chunkSize }), (chunk) => {
      outlet.grow(chunk.length);
      writeAll(file, chunk);
    });
  } finally {
    outlet.close(file);
  }
}
