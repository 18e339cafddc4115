// `npm start`, as a newcomer runs it.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readFile } from 'node:fs/promises';
import { expect, onTestFinished, test } from 'vitest';
import { patience } from '@test/support/home';
import { seedProfile } from '@test/support/profile';
import { testFolder } from '@test/support/tracks';

async function start(data: string, ...args: string[]) {
  await seedProfile(data, 'korvani');
  const child = spawn(process.execPath, ['tools/start.mjs', '--headless', '--data', data, ...args]);
  const ended = once(child, 'close');
  onTestFinished(async () => void (child.kill() && (await ended)));
  let output = '';
  for (const stream of [child.stdout, child.stderr]) stream.on('data', (chunk: Buffer) => (output += String(chunk)));
  return { ended, output: () => output };
}

const wait = { timeout: patience };

test('it says what runs, how to sign in and where the log is, and no more; a second start says why it ends', async () => {
  const data = await testFolder();
  const { output } = await start(data);
  await expect.poll(output, wait).toMatch(/^Log: .+\n/m);
  const [, log] = /^Log: (.+)$/m.exec(output())!;
  await expect.poll(() => readFile(log, 'utf8'), wait).toContain('APP_INDEXED_LAUNCHED');
  expect(output()).toMatch(/^The client runs, with a demo school.*\nSign in with .*\nLog: .*\n$/);

  const second = await start(data);
  expect(await second.ended).toEqual([0, null]);
  expect(second.output()).toMatch(/^The client runs already/);
});

test('with --verbose it shows the log', async () => {
  const { output } = await start(await testFolder(), '--verbose');
  await expect.poll(output, wait).toContain('APP_INDEXED_LAUNCHED');
});
