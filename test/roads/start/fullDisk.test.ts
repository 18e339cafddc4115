/*
 * Starts the built client on a disk of one megabyte and checks its whole error output, which must
 * be a single line. Where such a disk cannot be mounted, the test is skipped and gives the reason.
 */
import { execFile } from 'node:child_process';
import { join, resolve } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { schoolOfFile } from '@test/support/home';
import { tryToMount, unmountAll } from '@test/support/smallDisk';
import { testFolder } from '@test/support/tracks';

const school = await schoolOfFile();

test('a first start on a full disk ends, and says that the disk is full', async ({ skip }) => {
  const data = join(await testFolder(), 'disk');
  const reason = tryToMount(data, 'size=1m');
  onTestFinished(unmountAll);
  skip(reason !== '', reason);
  const args = ['--headless', '--runtime', await school.runtimeFile(await testFolder()), '--data', data];
  const stderr = await new Promise((done) => {
    const env = { ...process.env, KRV_CONFIG_MODE: 'core' };
    // The error of the command is ignored, since only its message counts here.
    execFile(process.execPath, [resolve('dist/client/src/index/main.js'), ...args], { env }, (_error, _out, text) =>
      done(text),
    );
  });
  expect(stderr).toMatch(/^ENOSPC: the disk is full, .*\n$/);
});
