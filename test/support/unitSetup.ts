// Before each file of unit tests: a runtime file, a data folder of its own, and the folders that the host would report.
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, vi } from 'vitest';
import { host, type FolderName, type HostApp } from '@/shell';

// What the code under test tells the school goes nowhere, and no request for it outlives the test.
vi.mock('@/common/monitor/courier', () => ({ courier: { post: () => Promise.resolve() } }));

const data = mkdtempSync(join(tmpdir(), 'client-unit-'));
afterAll(() => rmSync(data, { recursive: true, force: true, maxRetries: 3 }));

process.env.KRV_CONFIG_MODE = 'core';
process.argv.push('--runtime', join(import.meta.dirname, 'runtime.json'), '--data', data);

// The host's other parts hold its own application object: it must not take them to the machine's folders.
const settings = { name: 'korvani', dataDir: data, headless: true };
host.app.configure(settings);

const app: Partial<HostApp> = {
  settings,
  packaged: false,
  engineVersion: '156.0.8078.73',
  path: (name: FolderName) => join(data, name === 'exe' ? 'bin/client' : name),
  isReady: () => true,
  whenReady: () => Promise.resolve(),
};
Object.assign(host, { app });
