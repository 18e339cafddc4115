/*
 * Runs clients on one data folder as if from two computers. `onComputer` yields the options that
 * make a client start on the other one, and the tests are skipped where that is not possible. The
 * store shows whose changes have survived, and the error output of a client that had to give way
 * names the computer that has the folder.
 */
import { readFile } from 'node:fs/promises';
import { hostname } from 'node:os';
import { join } from 'node:path';
import { describe, expect, vi } from 'vitest';
import { startClient } from '@test/support/client';
import { homeWindow, ownFolder, schoolOfFile } from '@test/support/home';
import { lacksOtherComputer, onComputer } from '@test/support/otherComputer';
import { onLinux } from '@test/support/systems';
import { testFolder } from '@test/support/tracks';

// Each test starts several clients, one after the other.
vi.setConfig({ testTimeout: 120_000 });

const school = await schoolOfFile();
const lack = lacksOtherComputer();

describe('on a folder that two computers have', () => {
  onLinux('a client starts although one on the other computer was killed, and loses nothing', async ({ skip }) => {
    skip(lack !== '', lack);
    const dataDir = await testFolder();
    const other = await startClient({ school, ...(await onComputer('room-02', dataDir)) });
    await homeWindow(other);
    await other.do('store', { set: { lesson: 1 } });
    await other.kill();

    const client = await startClient({ school, dataDir });
    await homeWindow(client);
    expect(await client.do('store', { get: 'lesson' })).toBe(1);
  });

  onLinux('only one client runs, and a sleeping one that wakes changes nothing', async ({ skip }) => {
    skip(lack !== '', lack);
    const client = await startClient({ school });
    await homeWindow(client);
    const elsewhere = await onComputer('room-02', client.dataDir);
    const second = await startClient({ school, ...elsewhere });
    expect((await second.ended).stderr).toContain(`is open on the computer "${hostname()}"`);
    await homeWindow(client);

    // A stopped process stands for a computer that sleeps: it keeps its state but does not react,
    // so the third client can take over the folder.
    process.kill(client.pid, 'SIGSTOP');
    const third = await startClient({ school, ...elsewhere });
    await homeWindow(third);
    await third.do('store', { set: { lesson: 2 } });
    // The client finds this command as soon as it wakes.
    client.do('store', { set: { lesson: 1 } }).catch(() => undefined);
    process.kill(client.pid, 'SIGCONT');
    // The woken client must notice the change of owner and end before it carries out the waiting
    // command. Otherwise the file would hold lesson 1 and not 2.
    expect((await client.ended).stderr).toContain('was opened on the computer "room-02"');
    const store = await readFile(join(ownFolder(client), 'config.json'), 'utf8');
    expect(JSON.parse(store)).toMatchObject({ lesson: 2 });
  });
});
