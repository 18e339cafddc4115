// Runs once before all roads on Windows. Sets up a new Windows under Wine, which is deleted after the run.
import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { copyFile, mkdir, mkdtemp, rm } from 'node:fs/promises';
import { constants, setPriority, tmpdir } from 'node:os';
import { join } from 'node:path';
import { layOutClient } from '../../../tools/package.mjs';
import { windowsNode } from '../../../tools/setup.mjs';
import { fitForWine, programIn } from './program.ts';

/** Clients often wait for Wine's server. It needs little time, but on a busy machine it would get that too late. */
function hurry(server) {
  try {
    setPriority(server, constants.priority.PRIORITY_HIGHEST);
  } catch {
    // Only root may do that.
  }
}

export async function setup() {
  const published = await windowsNode();
  const folder = await mkdtemp(join(tmpdir(), 'windows-'));
  // Roads read the folder from here.
  process.env.WINEPREFIX = folder;
  // Without a language, as on some servers, Wine refuses names with Chinese letters.
  process.env.LC_ALL = 'C.UTF-8';
  const home = join(folder, 'home');
  await mkdir(home);
  const env = {
    ...process.env,
    // Wine's desktop, documents and videos are links into this folder. Clients must not reach those of a person.
    HOME: home,
    WINEDEBUG: '-all',
    WINEDLLOVERRIDES: 'mscoree,mshtml,winemenubuilder.exe=',
    DISPLAY: '',
  };
  const server = spawn('wineserver', ['--foreground'], { env, stdio: 'ignore' });
  hurry(server.pid);
  // Windows' services run as long as any program does. If a client had to start them, they would keep its output open.
  const idle = spawn('wine', ['cmd'], { env, stdio: ['pipe', 'pipe', 'ignore'] });
  await once(idle.stdout, 'data');
  // By default, Wine reports an older version of Windows than Node.js accepts.
  execFileSync('wine', ['winecfg', '-v', 'win10'], { env, stdio: 'ignore' });
  await copyFile(published, programIn(folder));
  await fitForWine(programIn(folder));
  // Wine's PowerShell does nothing, and each call of it would hold the client up for a moment.
  await rm(join(folder, 'drive_c/windows/system32/WindowsPowerShell'), { recursive: true });
  if (process.env.ROADS_CLIENT === 'installed') {
    const place = join(folder, 'drive_c/Program Files');
    const options = { runtime: 'test/support/runtime.json', platform: 'win32', folder: place };
    const client = await layOutClient(options);
    await fitForWine(client.exe);
    process.env.WINDOWS_CLIENT = JSON.stringify(client);
  }
  return async () => {
    execFileSync('wineserver', ['-k'], { env });
    await rm(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 });
  };
}
