import { existsSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { Worker, type WorkerOptions } from 'node:worker_threads';
import type { buildSync } from 'esbuild';
import { CODE_SRC_PATH } from '@/config/layout';

const fromSource = new Map<string, string>();

/**
 * Starts the worker thread whose source is `src/NAME.worker.ts`. The build puts its bundle at the same place below its
 * own "src" folder. Unit tests run from the sources without a bundle, so here the bundler makes it in memory.
 */
export function openWorker(name: string, settings: WorkerOptions = {}): Worker {
  const built = join(CODE_SRC_PATH, `${name}.worker.js`);
  if (existsSync(built)) return new Worker(built, settings);
  let code = fromSource.get(name);
  if (code === undefined) {
    // An import would bring the bundler into the client.
    const bundler = createRequire(built)('esbuild') as { buildSync: typeof buildSync };
    const entry = join(CODE_SRC_PATH, `${name}.worker.ts`);
    const options = { bundle: true, write: false, platform: 'node', format: 'cjs', logLevel: 'error' } as const;
    code = bundler.buildSync({ ...options, entryPoints: [entry] }).outputFiles[0].text;
    fromSource.set(name, code);
  }
  return new Worker(code, { ...settings, eval: true });
}
