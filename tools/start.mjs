// `npm start`: sets up, then runs the client, together with a demo school unless --runtime names another one.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { constants } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { SetupError, command, root, setUp } from './setup.mjs';

/** The demo school ends by itself when this process is gone. */
async function startSchool(env) {
  const school = spawn(process.execPath, [join(root, 'dist/school/main.js')], {
    cwd: root,
    env,
    stdio: ['ignore', 'pipe', 'inherit', 'ipc'],
  });
  const firstLine = once(createInterface(school.stdout), 'line').then(([line]) => JSON.parse(line));
  const failure = once(school, 'exit').then(() => {
    throw new SetupError('The demo school did not start.');
  });
  failure.catch(() => undefined);
  return { school, ...(await Promise.race([firstLine, failure])) };
}

function withoutDisplay(args) {
  const { DISPLAY, WAYLAND_DISPLAY } = process.env;
  if (process.platform !== 'linux' || DISPLAY || WAYLAND_DISPLAY || args.includes('--headless')) return [];
  console.error('No display here: the client runs without one (--headless).');
  return ['--headless'];
}

await command(async () => {
  const env = { ...(await setUp()), KRV_CONFIG_MODE: 'core' };
  const args = process.argv.slice(2);
  const { school, runtimeFile } = args.includes('--runtime') ? {} : await startSchool(env);
  const client = spawn(
    process.execPath,
    [
      join(root, 'dist/client/src/index/main.js'),
      ...(runtimeFile ? ['--runtime', runtimeFile] : []),
      ...withoutDisplay(args),
      ...args,
    ],
    { env, stdio: 'inherit' },
  );
  // Ctrl-C reaches the client by itself; this process stays for its exit code.
  process.on('SIGINT', () => undefined);
  for (const signal of ['SIGTERM', 'SIGHUP']) process.on(signal, () => client.kill(signal));
  school?.once('exit', () => {
    console.error('The demo school has ended, and the client with it.');
    client.kill();
  });
  const [code, signal] = await once(client, 'exit');
  school?.removeAllListeners('exit');
  if (school?.connected) school.disconnect();
  return code ?? 128 + constants.signals[signal];
});
