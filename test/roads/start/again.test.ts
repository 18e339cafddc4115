import { readdir, readlink } from 'node:fs/promises';
import { join } from 'node:path';
import { describe, expect, vi } from 'vitest';
import { isAlive } from '@/shell/browser/earlier';
import { type Client, startClient } from '@test/support/client';
import { homeWindow, ownFolder, schoolOfFile } from '@test/support/home';
import { notOnWindows } from '@test/support/systems';

// Each test starts two clients, one after the other.
vi.setConfig({ testTimeout: 120_000 });

const school = await schoolOfFile();

/** The process of the client's browser. */
async function browserOf(client: Client): Promise<number> {
  const holder = await readlink(join(ownFolder(client), 'browser/SingletonLock'));
  return Number(holder.split('-').at(-1));
}

describe('a client can start', () => {
  notOnWindows('although the browser of a killed one hangs', async () => {
    const client = await startClient({ school });
    await homeWindow(client);
    const browser = await browserOf(client);
    process.kill(browser, 'SIGSTOP');
    await client.kill();

    const next = await startClient({ school, dataDir: client.dataDir });
    await homeWindow(next);
    expect(isAlive(browser)).toBe(false);
  });

  notOnWindows('while an earlier one still waits for its browser to save everything', async () => {
    const client = await startClient({ school });
    await homeWindow(client);
    const browser = await browserOf(client);
    // A slow disk holds the browser up for as long.
    process.kill(browser, 'SIGSTOP');
    await client.do('quit');
    await client.waitFor(async () => (await client.windows()).length === 0);

    const next = await startClient({ school, dataDir: client.dataDir });
    // The second entry belongs to the new client, which is about to ask the earlier one.
    await next.waitFor(async () => (await readdir(join(ownFolder(client), 'instance'))).length === 2);
    process.kill(browser, 'SIGCONT');
    expect(await client.ended).toMatchObject({ code: 0 });
    await homeWindow(next);
  });
});
