// Packs and unpacks archives, one job after another, beside the main thread.
import { createHash } from 'node:crypto';
import { closeSync, openSync, readSync, rmSync, statSync } from 'node:fs';
import { parentPort } from 'node:worker_threads';
import { removalSync } from '@/shell/system/disk';
import { gunzip } from './gunzip';
import type { Job, Outcome } from './jobs';
import { Outlet } from './outlet';
import { pack } from './pack';
import { place } from './place';
import { chunkSize } from './pour';
import { untar } from './untar';
import { unzip } from './unzip';

const unpackers = { zip: unzip, tar: untar, tgz: untar, gzip: gunzip };

/**
 * Reads through a single buffer. A stream would take new memory for each chunk, which is slower and also delays the
 * main thread.
 */
function md5(path: string): string {
  const hash = createHash('md5');
  const chunk = Buffer.allocUnsafe(chunkSize);
  const file = openSync(path, 'r');
  try {
    for (let length; (length = readSync(file, chunk)) > 0;) hash.update(chunk.subarray(0, length));
  } finally {
    closeSync(file);
  }
  return hash.digest('hex');
}

async function run(job: Job): Promise<string | void> {
  switch (job.do) {
    case 'unpack': {
      const outlet = new Outlet(job.folder, statSync(job.archive).size, job.limits, job.isFlushed);
      await unpackers[job.kind](job, outlet);
      return outlet.finish();
    }
    case 'pack':
      return pack(job);
    case 'place':
      return place(job);
    case 'md5':
      return md5(job.path);
    case 'remove':
      return rmSync(job.path, removalSync);
  }
}

parentPort?.on('message', (job: Job) => {
  run(job).then(
    (value) => parentPort?.postMessage({ value: value ?? undefined } satisfies Outcome),
    ({ message, code, errno }: NodeJS.ErrnoException) =>
      parentPort?.postMessage({ error: { message, code, errno } } satisfies Outcome),
  );
});
