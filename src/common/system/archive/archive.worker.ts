// Packs and unpacks archives, one job after another, beside the main thread.
import { createHash } from 'node:crypto';
import { rmSync, statSync } from 'node:fs';
import { parentPort } from 'node:worker_threads';
import { gunzip } from './gunzip';
import type { Job, Outcome } from './jobs';
import { Outlet } from './outlet';
import { pack } from './pack';
import { place } from './place';
import { pour } from './pour';
import { untar } from './untar';
import { unzip } from './unzip';

const unpackers = { zip: unzip, tar: untar, tgz: untar, gzip: gunzip };

async function md5(path: string): Promise<string> {
  const hash = createHash('md5');
  await pour({ path }, null, (chunk) => void hash.update(chunk));
  return hash.digest('hex');
}

async function run(job: Job): Promise<string | void> {
  switch (job.do) {
    case 'unpack':
      return unpackers[job.kind](job, new Outlet(job.folder, statSync(job.archive).size, job.limits));
    case 'pack':
      return pack(job);
    case 'place':
      return place(job);
    case 'md5':
      return md5(job.path);
    case 'remove':
      return rmSync(job.path, { recursive: true, force: true });
  }
}

parentPort?.on('message', (job: Job) => {
  run(job).then(
    (value) => parentPort?.postMessage({ value: value ?? undefined } satisfies Outcome),
    ({ message, code }: NodeJS.ErrnoException) =>
      parentPort?.postMessage({ error: { message, code } } satisfies Outcome),
  );
});
