// Another computer that has the same folders as this one, as where home folders lie on a server. Only root may make one.
import { execFileSync } from 'node:child_process';
import { chmod, mkdir, writeFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import type { ClientOptions } from './client';
import { ownFolder } from './home';
import { testFolder } from './tracks';

const unshare = ['--uts', '--pid', '--mount', '--mount-proc', '--fork', '--kill-child'];

/** Returns why there can be no other computer here, or an empty text. */
export function lacksOtherComputer(): string {
  try {
    execFileSync('unshare', [...unshare, 'hostname', 'other'], { stdio: 'pipe' });
    return '';
  } catch (error) {
    return `no other computer can be simulated: ${(error as Error).message}`;
  }
}

/**
 * Makes a client run on a computer with this name, which has its own processes and its own disk. It reaches no socket of
 * this computer's clients, and they reach none of its own.
 */
export async function onComputer(name: string, dataDir: string): Promise<Partial<ClientOptions>> {
  const sockets = join(ownFolder({ dataDir }), 'instance');
  await mkdir(sockets, { recursive: true, mode: 0o700 });
  const exe = join(await testFolder(), 'run');
  const start = `hostname ${name} && mount -t tmpfs none /var/tmp && mount -t tmpfs -o mode=700 none "$0" && exec "$@"`;
  await writeFile(
    exe,
    `#!/bin/sh\nexec unshare ${unshare.join(' ')} sh -c '${start}' '${sockets}' '${process.execPath}' "$@"\n`,
  );
  await chmod(exe, 0o755);
  return {
    dataDir,
    program: { exe, main: resolve('dist/client/src/index/main.js') },
    env: { KRV_CONFIG_MODE: 'core' },
  };
}
