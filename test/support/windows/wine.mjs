// Before the first road on Windows: a Windows of this run's own, which goes with it.
import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { windowsNode } from '../../../tools/setup.mjs';

export async function setup() {
  await windowsNode();
  const folder = await mkdtemp(join(tmpdir(), 'windows-'));
  // Roads find it here.
  process.env.WINEPREFIX = folder;
  const env = {
    ...process.env,
    WINEDEBUG: '-all',
    WINEDLLOVERRIDES: 'mscoree,mshtml,winemenubuilder.exe=',
    DISPLAY: '',
  };
  // Windows' services run as long as any program does. Those that a client had to start would hold its output open.
  const idle = spawn('wine', ['cmd'], { env, stdio: ['pipe', 'pipe', 'ignore'] });
  await once(idle.stdout, 'data');
  return async () => {
    execFileSync('wineserver', ['-k'], { env });
    await rm(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 });
  };
}
