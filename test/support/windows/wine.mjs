// Before the first road on Windows: a Windows of this run's own, which goes with it.
import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdir, mkdtemp, rm } from 'node:fs/promises';
import { constants, setPriority, tmpdir } from 'node:os';
import { join } from 'node:path';
import { layOutClient } from '../../../tools/package.mjs';
import { windowsNode } from '../../../tools/setup.mjs';

/** Every client waits for Wine's server again and again. It needs little time, but on a busy machine it would get it late. */
function hurry(server) {
  try {
    setPriority(server, constants.priority.PRIORITY_HIGHEST);
  } catch {
    // Only root may do that.
  }
}

export async function setup() {
  await windowsNode();
  const folder = await mkdtemp(join(tmpdir(), 'windows-'));
  // Roads find it here.
  process.env.WINEPREFIX = folder;
  const home = join(folder, 'home');
  await mkdir(home);
  const env = {
    ...process.env,
    // Its desktop, documents and videos are links into this folder: a client must not reach those of a person.
    HOME: home,
    WINEDEBUG: '-all',
    WINEDLLOVERRIDES: 'mscoree,mshtml,winemenubuilder.exe=',
    DISPLAY: '',
  };
  const server = spawn('wineserver', ['--foreground'], { env, stdio: 'ignore' });
  hurry(server.pid);
  // Windows' services run as long as any program does. Those that a client had to start would hold its output open.
  const idle = spawn('wine', ['cmd'], { env, stdio: ['pipe', 'pipe', 'ignore'] });
  await once(idle.stdout, 'data');
  // It does nothing here, and the client would stand still for a moment at each of its starts.
  await rm(join(folder, 'drive_c/windows/system32/WindowsPowerShell'), { recursive: true });
  if (process.env.ROADS_CLIENT === 'installed') {
    const place = join(folder, 'drive_c/Program Files');
    const options = { runtime: 'test/support/runtime.json', platform: 'win32', folder: place };
    process.env.WINDOWS_CLIENT = JSON.stringify(await layOutClient(options));
  }
  return async () => {
    execFileSync('wineserver', ['-k'], { env });
    await rm(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 });
  };
}
