/*
 * Checks how a starting client finds out that the system's clock is wrong: from the date in the
 * answer of a site or, when no site answers, from a time server. Each test starts its own client
 * against the shared school and sets what the sources tell it. The result is read from the
 * client's log, which `clockLines` polls and `offsetIn` parses.
 */
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { publicHosts } from '@school/names';
import type { School } from '@school/server';
import { startClient, type Client } from '@test/support/client';
import { wineLacks } from '@test/support/clientSystem';
import { startNtpServer } from '@test/support/ntpServer';
import { localFolder, patience } from '@test/support/home';
import { startTrialSchool } from '@test/support/trial/school';

vi.setConfig({ testTimeout: 180_000 });

const HOUR = 3_600_000;

let school: School;
beforeAll(async () => {
  school = await startTrialSchool();
});
afterAll(() => school.close());

/** Waits for this text in the log, and returns all lines about the clock. */
function clockLines(client: Client, wanted: string): Promise<string[]> {
  const folder = join(localFolder(client), 'log');
  return client.waitFor(async () => {
    const [file] = (await readdir(folder)).filter((name) => name.endsWith('simple.log'));
    const lines = (await readFile(join(folder, file), 'utf8')).split('\n');
    const found = lines.filter((line) => line.includes('[UpdateSystemTime]'));
    // Null means that the wanted text is not there yet. Once it is, the lines before it are
    // returned as well.
    return found.some((line) => line.includes(wanted)) ? found : null;
  }, patience);
}

/**
 * The first difference in the log, in milliseconds and with its sign. Without one the result is
 * NaN, which fails the comparisons below.
 */
const offsetIn = (lines: string[]): number => Number(/时间差:(-?\d+)/.exec(lines.join())?.[1]);

test('if the clock is hours off, the client tries to set it to the time of a site', async ({ skip }) => {
  skip(wineLacks('a PowerShell that sets the clock'));
  // A date header has whole seconds, so the milliseconds are cut off; otherwise the time in the
  // expected commands could differ from the header.
  const there = new Date(Math.floor(Date.now() / 1000) * 1000 + 3 * HOUR);
  const undo = school.answer({ host: publicHosts.searchPortal }, { headers: { date: there.toUTCString() } });
  const client = await startClient({ school });
  // Here, no command can set the system's clock, so the log shows each command that was refused.
  const lines = await clockLines(client, 'cmd /c time');
  undo();
  // The commands take local time, in two digits: 7 becomes 07.
  const local = (part: (date: Date) => number): string => String(part(there)).padStart(2, '0');
  const date = [there.getFullYear(), local((one) => one.getMonth() + 1), local((one) => one.getDate())].join('-');
  const time = [local((one) => one.getHours()), local((one) => one.getMinutes()), local((one) => one.getSeconds())];
  const commands = lines.flatMap((line) => /cmd \/c [\w :-]+/.exec(line) ?? []);
  expect(commands).toEqual([`cmd /c date ${date}`, `cmd /c time ${time.join(':')}`]);
  // `there` stands still while the client starts, so the measured difference is somewhat below
  // three hours. A minute allows for that.
  expect(Math.abs(offsetIn(lines) - 3 * HOUR)).toBeLessThan(60_000);
});

test('time servers are asked when no site answers', async () => {
  const ntp = await startNtpServer(HOUR);
  const sites = [publicHosts.searchPortal, publicHosts.directoryPortal, 'korvani.test'];
  const undo = sites.map((host) => school.answer({ host, path: '/' }, { drop: true }));
  const client = await startClient({ school, runtime: { ntpServers: [ntp.address] } });
  const lines = await clockLines(client, '时间差');
  // One error for each of the three sites that drop the connection.
  expect(lines.filter((line) => line.includes('获取network time error'))).toHaveLength(3);
  expect(Math.abs(offsetIn(lines) - HOUR)).toBeLessThan(1000);
  for (const take of undo) take();
  ntp.close();
});
