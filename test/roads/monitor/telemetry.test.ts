// What one client reports to the school and writes to its log, from its start to its end.
import { appendFileSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { SchoolRequest } from '@school/answers';
import type { School } from '@school/server';
import { APM_PATH, apmRecords, BATCH_PATH, batchRecords } from '@school/services/records';
import { type Client, startClient } from '@test/support/client';
import { wineLacks } from '@test/support/clientSystem';
import { ask, homeWindow, localFolder, patience } from '@test/support/home';
import { secrets, secretsInRequest } from '@test/support/secrets';
import { testFolder } from '@test/support/tracks';
import { startTrialSchool } from '@test/support/trial/school';

/**
 * These values are put into addresses and records on purpose, so that a later test can search
 * everything sent to the collecting services for them.
 */
const { cookie, token, password } = secrets;

let school: School;
let client: Client;
let home: number;
let room: number;
/** Everything that is added to this file appears as a message on the system bus. */
let bus: string;

// The replaced `gdbus` answers a `call` with a fixed text and otherwise follows the `bus` file
// from its first line. Through `exec`, the shell becomes that `tail`, so the path of the file
// stands in the command line of the process, by which the last test looks for leftovers.
beforeAll(async () => {
  school = await startTrialSchool();
  school.answer('/room', { body: '<!doctype html><title>Room</title><p>Lesson' });
  const programs = await testFolder();
  bus = join(programs, 'bus');
  writeFileSync(bus, '');
  const gdbus = `#!/bin/sh\n[ "$1" = call ] && echo "(<'2'>,)" || exec tail -n +1 -f ${bus}\n`;
  writeFileSync(join(programs, 'gdbus'), gdbus, { mode: 0o755 });
  writeFileSync(join(programs, 'traceroute'), '#!/bin/sh\n', { mode: 0o755 });
  client = await startClient({
    school,
    runtime: { performanceUpload: { detetime: 500, bwbvtime: 500 } },
    env: { PATH: `${programs}:${process.env.PATH}`, DBUS_SYSTEM_BUS_ADDRESS: `unix:path=${programs}/none` },
  });
  home = (await homeWindow(client)).pageId;
});
afterAll(() => school.close());

const isRecord = ({ path }: SchoolRequest): boolean => path === BATCH_PATH || path === APM_PATH;

/**
 * Searches all requests received so far, so a record that came before the call counts as well.
 * Fields that are not named in `record` may have any value.
 */
const arrives = (kind: string, record: object): Promise<void> =>
  expect
    .poll(() => (kind === 'apm' ? apmRecords(school.requests) : batchRecords(school.requests, kind)), {
      timeout: patience,
    })
    .toContainEqual(expect.objectContaining(record));

/**
 * Reads the file anew on each call, so that polling sees new lines. Quotes inside logged JSON are
 * escaped; they are made plain here for the patterns of the tests. If there is no such file yet,
 * the path is that of the folder, and reading it throws.
 */
function log(): string {
  const folder = join(localFolder(client), 'log');
  return readFileSync(
    join(folder, readdirSync(folder).find((name) => name.endsWith('simple.log')) ?? ''),
    'utf8',
  ).replaceAll('\\"', '"');
}

/** The command line of a process, or an empty text if it has ended. */
function commandOf(pid: string): string {
  // A process can end between the listing and the reading, and `/proc` also has entries that are
  // not processes. Both cases count as no command.
  try {
    return readFileSync(`/proc/${pid}/cmdline`, 'utf8');
  } catch {
    return '';
  }
}

const health = (record: object): Promise<unknown> =>
  client.run(home, `KCefClient.invokeMethod('upLoadHealthLog', ${JSON.stringify(record)})`);

async function enterClass(): Promise<void> {
  // Encoded twice: the client expects a JSON text as its argument, and the second encoding turns
  // that text into a literal within the code.
  const enter = JSON.stringify({ enter: school.url('course', `/room?token=${token}`) });
  await client.run(home, `KCefClient.invokeMethod('GoClassRoom', ${JSON.stringify(enter)})`);
  const isRoom = ({ title, visible }: { title: string; visible: boolean }): boolean => visible && title === 'Room';
  // Sets the shared `room`, which `leaveClass` and the room test use; a room that is entered again
  // has a new page.
  room = (await client.waitFor(async () => (await client.windows()).find(isRoom), patience)).pageId;
  for (const name of ['room', 'chat']) {
    const view = JSON.stringify({ name, url: school.url('course', `/room?token=${token}`) });
    await client.run(room, `ZI2Dodeve.bvManager.createBrowserView(${view})`);
  }
}

async function leaveClass(): Promise<void> {
  // The page may vanish before it can answer, so a failed call is no error here. The waits that
  // follow decide whether the room was left.
  await client.run(room, 'void ZI2Dodeve.invokeMethod.exitClassRoom({})').catch(() => undefined);
  await client.waitFor(async () => (await client.windows()).every(({ title }) => title !== 'Room'), patience);
  await homeWindow(client);
}

test('the start is reported, without records about a pupil before one has signed in', async () => {
  await arrives('plq_pctopic', { beforeclassresult: '1', an: 'korvani' });
  await arrives('apm', { perf_apptag: 1, version: '1.0.0' });
  await arrives('apm', { point: 'setup_app_perfromance_time' });
  await health({ page: 'before the login' });
  // The log line shows that the record was handled with uid 0. Without this wait, a lack of
  // records would prove little.
  await client.waitFor(() => log().includes('[健康度],uid为0'));
  expect(log()).toMatch(/总内存=[1-9][\d.]+MB 闲置内存=[\d.]+MB 进程常驻内存=[1-9]/);
  expect(batchRecords(school.requests, 'plq_pf')).toEqual([]);
});

test('the health and performance records of a pupil contain the measured values', async () => {
  await ask(client, home, 'SystemInfo', 'Login', '13800002222', '2222', cookie);
  await health({ page: 'home', password });
  await arrives('plq_detect', { page: 'home', uid: '2222', t: expect.stringMatching(/^\d{11}$/) as unknown });
  // Exactly one record may have arrived: the one from before the login is not sent later under the
  // pupil's name.
  const [record, ...others] = batchRecords(school.requests, 'plq_detect');
  expect(others).toEqual([]);
  // The limit of 10,485,760 tells bytes from larger units. A memory of 8 GB is 8,589,934,592 in
  // bytes, but only 8,388,608 in kilobytes, which would fail.
  for (const name of ['memorySystemTotal', 'memorySystemAvailable', 'memoryAppUsed']) {
    expect(record[name], name).toBeGreaterThan(10 * 1024 ** 2);
  }
  await arrives('plq_pf', { uid: '2222', memc: expect.toSatisfy((megabytes: number) => megabytes > 100) as unknown });
});

test('in a room, the window and each view are monitored, with the processes that run their pages', async () => {
  await enterClass();
  await arrives('plq_pf', { hi: -2 });
  await arrives('plq_pf', { whookid: 3, wbrowername: 'chat' });
  await client.run(room, `ZI2Dodeve.invokeMethod.markPoint('electronAPM', { data: { fps: 30, token: '${token}' } })`);
  await arrives('apm', { fps: 30, uid: '2222' });
  // Takes process id, type and name from the log, and keeps an entry only if that process is still
  // running as a renderer. The window has an empty name, which gives 'BW ' with a space at its
  // end.
  const pagesInLog = (): string[] =>
    [...log().matchAll(/(\d+),\{"type":"(B[WV])","cpu":[\d.]+,"memory":[1-9]\d+,"name":"(\w*)"\}/g)]
      .filter(([, pid]) => commandOf(pid).includes('--type=renderer'))
      .map(([, , type, name]) => `${type} ${name}`);
  await expect.poll(pagesInLog, { timeout: patience }).toEqual(expect.arrayContaining(['BW ', 'BV room', 'BV chat']));
  expect(log()).toMatch(/Type:BV, Nmae: chat, CPU: [\d.]+%, Memory: [1-9]/);
  // By now the token has been in the addresses of the room and its views and in a marked point,
  // and the password in a health record. None of them may show up in what was sent.
  expect(school.requests.filter(isRecord).flatMap(secretsInRequest)).toEqual([]);
});

test.skipIf(wineLacks('the system bus'))('the client notices when the system is locked or goes to sleep', async () => {
  appendFileSync(
    bus,
    '/org/freedesktop/login1/session/_32: org.freedesktop.login1.Session.Lock ()\n' +
      '/org/freedesktop/login1: org.freedesktop.login1.Manager.PrepareForSleep (true,)\n',
  );
  // The pattern spans lines and demands the order: first the lock, then the sleep.
  await expect.poll(log, { timeout: patience }).toMatch(/APP_LOCK_SCREEN[^]*APP_SUSPEND/);
});

test('when the collecting services fail or hang, the pupil can go on, and the client ends without delay', async () => {
  school.answer(isRecord, { drop: true });
  await client.waitFor(() => log().includes('[性能日志]上报失败'), patience);
  await leaveClass();
  // This promise is never settled, so a request stays open, unlike the dropped ones before. The
  // client has to quit with code 0 while it waits.
  school.answer(isRecord, () => new Promise(() => {}));
  // Emptied so that the wait below is met only by a record sent from here on, and not by an
  // earlier one.
  school.requests.length = 0;
  await enterClass();
  await leaveClass();
  await school.waitFor(isRecord);
  await client.do('quit');
  expect(await client.ended).toMatchObject({ code: 0 });
  expect(client.output).not.toMatch(/unhandledRejection|Caught exception/);
  // The process that follows the bus has to end with the client, or it would go on reading the
  // file.
  await expect.poll(() => readdirSync('/proc').some((pid) => commandOf(pid).includes(bus))).toBe(false);
});
