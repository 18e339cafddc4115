// Replaces `openWorker` in unit tests. They run from the sources, without bundles, so the bundler makes them in memory.
import { join } from 'node:path';
import { Worker, type WorkerOptions } from 'node:worker_threads';
import { buildSync } from 'esbuild';
import { CODE_SRC_PATH } from '@/config/layout';

const bundles = new Map<string, string>();

function bundleOf(name: string): string {
  const entry = join(CODE_SRC_PATH, `${name}.worker.ts`);
  const options = { bundle: true, write: false, platform: 'node', format: 'cjs', logLevel: 'error' } as const;
  return buildSync({ ...options, entryPoints: [entry] }).outputFiles[0].text;
}

export function openWorker(name: string, settings?: WorkerOptions): Worker {
  const code = bundles.get(name) ?? bundleOf(name);
  bundles.set(name, code);
  return new Worker(code, { ...settings, eval: true });
}
