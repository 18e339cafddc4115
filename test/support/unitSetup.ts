// Runs before each file of unit tests. Sets a runtime file, a new data folder, and the folders that the host reports.
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, vi } from 'vitest';
import type { FolderName, HostApp } from '@/shell';
import type * as shellHost from '@/shell/host';

// Reports to the school are not sent, so that no request outlives its test.
vi.mock('@/common/monitor/courier', () => ({ courier: { post: () => Promise.resolve() } }));
// The sources have no bundles for worker threads beside them.
vi.mock('@/common/system/openWorker', () => import('./workers'));

const data = mkdtempSync(join(tmpdir(), 'client-unit-'));
afterAll(() => rmSync(data, { recursive: true, force: true, maxRetries: 3 }));

process.env.KRV_CONFIG_MODE = 'core';
process.argv.push('--runtime', join(import.meta.dirname, 'runtime.json'), '--data', data);

// Half of the files do not need the host, and it takes half a second to load.
vi.mock('@/shell/host', async (importOriginal) => {
  const module = await importOriginal<typeof shellHost>();
  // Other parts of the host still use its real `app`, which must not lead them to the machine's own folders.
  const settings = { name: 'korvani', dataDir: data, headless: true };
  module.browserHost.app.configure(settings);
  const app: Partial<HostApp> = {
    settings,
    packaged: false,
    engineVersion: '156.0.8078.73',
    path: (name: FolderName) => join(data, name === 'exe' ? 'bin/client' : name),
    whenReady: () => Promise.resolve(),
  };
  Object.assign(module.browserHost, { app });
  return module;
});
