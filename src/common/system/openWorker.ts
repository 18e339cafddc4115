import { join } from 'node:path';
import { Worker, type WorkerOptions } from 'node:worker_threads';
import { CODE_SRC_PATH } from '@/config/layout';

/**
 * Starts the worker thread whose source is `src/NAME.worker.ts`. The build puts its bundle at the same place below its
 * own "src" folder.
 */
export const openWorker = (name: string, settings?: WorkerOptions): Worker =>
  new Worker(join(CODE_SRC_PATH, `${name}.worker.js`), settings);
