// `npm start` sets everything up and runs the client, together with a demo school unless `--runtime` names another one.
// It prints little; `--verbose` shows the client's log.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { constants } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { setTimeout as pause } from 'node:timers/promises';
import { parseArgs } from 'node:util';
import { readRuntime } from './runtimeFile.mjs';
import { SetupError, clientNode, command, root, setUp } from './setup.mjs';

const options = {
  data: { type: 'string' },
  runtime: { type: 'string' },
  verbose: { type: 'boolean' },
  headless: { type: 'boolean' },
};

/** Refuses unknown options: after a typing mistake in `--data`, the client would run on the person's own data. */
function readOptions() {
  try {
    return parseArgs({ options, allowPositionals: true });
  } catch ({ message }) {
    const usage = 'npm start -- [--data DIR] [--runtime FILE] [--verbose] [--headless]';
    throw new SetupError(`${message.split(/[.\n]/, 1)[0]}. There are:\n${usage}`);
  }
}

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

function lacksDisplay() {
  const { DISPLAY, WAYLAND_DISPLAY } = process.env;
  if (process.platform !== 'linux' || DISPLAY || WAYLAND_DISPLAY) return false;
  console.error('No display here: the client runs without one (--headless).');
  return true;
}

/** Whether a line that the client prints is meant for people. All others are its log. */
const isForPerson = (line) => line.startsWith('Log: ');

function greeting(pupil) {
  if (!pupil) return ['The client runs. Ctrl-C ends it; "npm start -- --verbose" shows its log here.'];
  return [
    'The client runs, with a demo school. Ctrl-C ends both; "npm start -- --verbose" shows the log here.',
    `Sign in with ${pupil.phone} and the password ${pupil.password}, or by text message: its code is printed here.`,
  ];
}

await command(async () => {
  const { values, positionals } = readOptions();
  await setUp();
  // The client looks for the browser itself, since it knows which ones have failed.
  const env = { ...process.env, KRV_CONFIG_MODE: 'core' };
  if (values.runtime) await readRuntime(values.runtime);
  const { school, runtimeFile, pupil } = values.runtime ? {} : await startSchool(env);
  const client = spawn(
    clientNode(),
    [
      '--report-exclude-env',
      join(root, 'dist/client/src/index/main.js'),
      ...(values.runtime ? ['--runtime', values.runtime] : ['--runtime', runtimeFile, '--demo']),
      ...(values.data ? ['--data', values.data] : []),
      ...(values.headless || lacksDisplay() ? ['--headless'] : []),
      ...positionals,
    ],
    { env, stdio: ['inherit', 'pipe', 'inherit'] },
  );
  let hasRun = false;
  const output = createInterface(client.stdout).on('line', (line) => {
    if (!hasRun && line.startsWith('Log: ')) {
      hasRun = true;
      console.log(greeting(pupil).join('\n'));
    }
    if (values.verbose || isForPerson(line)) console.log(line);
  });
  const allRead = once(output, 'close');
  // The client keeps running when nobody reads this output any more.
  process.stdout.on('error', () => undefined);
  // Ctrl-C reaches the client without help. This process waits for the client's exit code.
  process.on('SIGINT', () => undefined);
  school?.once('exit', () => {
    console.error('The demo school has ended, and the client with it.');
    client.kill();
  });
  for (const signal of ['SIGTERM', 'SIGHUP']) {
    process.on(signal, () => {
      // The school may have received the same signal, so its end is not reported.
      school?.removeAllListeners('exit');
      client.kill(signal);
    });
  }
  const [code, signal] = await once(client, 'exit');
  school?.removeAllListeners('exit');
  if (school?.connected) school.disconnect();
  // A program that the client has started may keep this output open for longer.
  await Promise.race([allRead, pause(500, undefined, { ref: false })]);
  client.stdout.destroy();
  if (code === 0 && !hasRun) console.log('The client runs already, and has been told of this start.');
  return code ?? 128 + constants.signals[signal];
});
