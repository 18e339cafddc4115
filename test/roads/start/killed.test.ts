/*
 * Freezes the browser of a client, kills the client and starts another on the same folder, which
 * must open a window and get rid of the frozen process.
 */
import { readlink } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { startClient } from '@test/support/client';
import { startTrialSchool } from '@test/support/trial/school';

test.skipIf(process.platform === 'win32')('a client can start although the browser of a killed one hangs', async () => {
  const school = await startTrialSchool();
  const client = await startClient({ school });
  await client.waitFor(async () => (await client.windows()).length > 0, 30_000);
  const holder = await readlink(join(client.dataDir, 'appData/korvani/browser/SingletonLock'));
  // The link names host and process, so "room-7-4242" gives 4242.
  const browser = Number(holder.split('-').at(-1));
  process.kill(browser, 'SIGSTOP');
  await client.kill();

  const next = await startClient({ school, dataDir: client.dataDir });
  await next.waitFor(async () => (await next.windows()).length > 0, 30_000);
  // Signal 0 only asks whether the process exists.
  expect(() => process.kill(browser, 0)).toThrow('ESRCH');
  await school.close();
});
