// `npm start`, as a newcomer runs it.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { patience } from '@test/support/home';
import { seedProfile } from '@test/support/profile';
import { testFolder } from '@test/support/tracks';

/**
 * Runs the script on a prepared data folder and gathers what it prints on both streams. `output`
 * is a function because the text still grows while a test polls it.
 */
async function start(data: string, ...args: string[]) {
  seedProfile(data, 'korvani');
  // Detached, the command leads a process group of its own. So `signal` can reach the whole group
  // by the negative id without hitting the test runner.
  const child = spawn(process.execPath, ['tools/start.mjs', '--headless', '--data', data, ...args], { detached: true });
  const ended = once(child, 'close');
  // `kill` returns false for a process that has already ended, and then there is nothing to wait
  // for.
  onTestFinished(async () => void (child.kill() && (await ended)));
  let output = '';
  for (const stream of [child.stdout, child.stderr]) stream.on('data', (chunk: Buffer) => (output += String(chunk)));
  // A terminal sends signals to all processes of a command.
  const signal = (name: NodeJS.Signals) => process.kill(-child.pid!, name);
  return { ended, signal, output: () => output };
}

const wait = { timeout: patience };

test('it prints how to sign in and how to see the log; a second start says why it ends; Ctrl-C ends all', async () => {
  const data = await testFolder();
  const { output, ended, signal } = await start(data);
  // The line break is part of the pattern, so the path in the next line cannot be cut short.
  await expect.poll(output, wait).toMatch(/^Log: .+\n/m);
  const [, log] = /^Log: (.+)$/m.exec(output())!;
  await expect.poll(() => readFile(log, 'utf8'), wait).toContain('APP_INDEXED_LAUNCHED');
  expect(output()).toMatch(/^The client runs, with a demo school.*\nSign in with .*\nLog: .*\n$/);

  // It uses the same data folder while the first one still runs, and ends by itself with code 0.
  const second = await start(data);
  expect(await second.ended).toEqual([0, null]);
  expect(second.output()).toMatch(/^The client runs already/);

  const said = output();
  signal('SIGINT');
  // The end is awaited before the output is read. Ctrl-C must add no text to it.
  expect([await ended, output()]).toEqual([[0, null], said]);
  expect(await readFile(log, 'utf8')).toContain('APP_QUIT');
});

test('with --verbose it shows the log; closing the terminal ends it properly', async () => {
  const { output, ended, signal } = await start(await testFolder(), '--verbose');
  await expect.poll(output, wait).toContain('APP_INDEXED_LAUNCHED');
  signal('SIGHUP');
  expect(await ended).toEqual([0, null]);
  expect(output()).toContain('APP_QUIT');
  expect(output()).not.toContain('The demo school has ended');
});

test('a mistyped option starts nothing, and the valid options are shown', async () => {
  const { output, ended } = await start(await testFolder(), '--dta', 'elsewhere');
  // Code 1 sets a mistake apart from the second start above, which ends with 0.
  expect(await ended).toEqual([1, null]);
  expect(output()).toBe(
    `Unknown option '--dta'. There are:\nnpm start -- [--data DIR] [--runtime FILE] [--verbose] [--headless]\n`,
  );
});

test('a runtime file with which the client would hang starts nothing, and a message says what it lacks', async () => {
  const data = await testFolder();
  const file = join(data, 'runtime.json');
  // There is an `appName` but no `appId`, so the message must name the latter.
  await writeFile(file, '{"appName": "myschool"}');
  const { output, ended } = await start(data, '--runtime', file);
  expect(await ended).toEqual([1, null]);
  expect(output()).toBe(`${file} needs "appId".\n`);
});
