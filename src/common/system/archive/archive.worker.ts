// Packs and unpacks archives, one job after another, beside the main thread.
import { rmSync, statSync } from 'node:fs';
import { parentPort } from 'node:worker_threads';
import { gunzip } from './gunzip';
import type { Job, Outcome } from './jobs';
import { Outlet } from './outlet';
import { pack } from './pack';
import { place } from './place';
import { untar } from './untar';
import { unzip } from './unzip';

const unpackers = { zip: unzip, tar: untar, tgz: untar, gzip: gunzip };

async function run(job: Job): Promise<void> {
  switch (job.do) {
    case 'unpack':
      return unpackers[job.kind](job, new Outlet(job.folder, statSync(job.archive).size, job.limits));
    case 'pack':
      return pack(job);
    case 'place':
      return place(job);
    case 'remove':
      return rmSync(job.path, { recursive: true, force: true });
  }
}

parentPort?.on('message', (job: Job) => {
  run(job).then(
    () => parentPort?.postMessage({} satisfies Outcome),
    ({ message, code }: NodeJS.ErrnoException) =>
      parentPort?.postMessage({ error: { message, code } } satisfies Outcome),
  );
});
