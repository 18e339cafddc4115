import { existsSync } from 'node:fs';
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { Answer } from '@school/answers';
import { batchRecords } from '@school/services/records';
import {
  INSTALLER,
  installer,
  offer,
  PAGE_CHECK,
  PAGE_REPORT,
  pageOffer,
  REPORTED,
  UPGRADE,
} from '@school/services/upgrade';
import { type Client, startClient } from '@test/support/client';
import { testPath } from '@test/support/clientSystem';
import { ask, homeWindow, logsOf, ownFolder, patience, schoolOfFile } from '@test/support/home';
import { Person } from '@test/support/person';

vi.setConfig({ testTimeout: 120_000 });

const school = await schoolOfFile();
const plainAddress = 'http://installers.elsewhere.test/korvani.exe';
const answers = (path: string, answer: Answer): void => onTestFinished(school.answer(path, answer));

const inSight = async (client: Client): Promise<string[]> =>
  (await client.windows()).filter(({ visible }) => visible).map(({ url }) => new URL(url).pathname);

const opened = async (client: Client): Promise<string[]> =>
  (await client.asked()).filter(({ what }) => what === 'path').map(({ value }) => value);

async function start(runtime = {}) {
  const client = await startClient({ school, runtime });
  const { pageId } = await homeWindow(client);
  await client.raise('desktop', 'opens');
  const call = (...call: string[]) => client.run(pageId, `KCefClient.invokeMethod(...${JSON.stringify(call)})`);
  const enter = school.url('course', '/classroom/room?lessonId=1&courseId=1');
  return { client, pageId, call, goToClass: () => call('GoClassRoom', JSON.stringify({ enter })) };
}

async function upgradePage(client: Client): Promise<Person> {
  const page = new Person(client, (await homeWindow(client, '/update/')).pageId);
  await page.sees('立即升级');
  return page;
}

test('a forced upgrade opens nothing but the school’s own installer, reports, and ends the client', async () => {
  answers(UPGRADE, offer({ forceUpdate: '1', content: '更快-#<b>更稳</b>' }));
  const { client, call } = await start();
  await Promise.all([call('Login', '13800001234', '1234', ''), call('Login', '13800001234', '1234', '')]);
  const page = await upgradePage(client);
  expect(await page.reads()).toMatch(/1\.更快\s+2\.<b>更稳<\/b>\s+立即升级$/);
  expect(await inSight(client)).toEqual(['/static/update/index.html']);
  const asked = String((await school.waitFor(UPGRADE)).body);
  for (const field of ['winkorvani', '1\\.0\\.0', '1234', '255']) expect(asked).toMatch(new RegExp(field));

  const body = installer('signed').fill('X', 600, 601);
  const undo = school.answer(INSTALLER, { body });
  await page.clicks('立即升级');
  await page.sees('下载失败');
  await page.sees('跳过更新');
  expect([await opened(client), existsSync(join(ownFolder(client), 'Update1.exe'))]).toEqual([[], false]);

  undo();
  const moved = school.answer(INSTALLER, { status: 302, headers: { location: plainAddress } });
  await page.clicks('点击重试');
  await client.waitFor(() => logsOf(client).includes('Not over https'));
  await page.sees('下载失败');

  moved();
  // This takes longer than the client would wait for the offer of an upgrade.
  answers(REPORTED, { body: { errNo: 0 }, delayMs: 3200 });
  await page.clicks('点击重试');
  const report = await school.waitFor(REPORTED, patience);
  const [paths, shown] = await Promise.all([opened(client), page.reads()]);
  expect([paths, shown]).toEqual([[expect.stringMatching(/Update1\.exe$/)], expect.stringContaining('(100.00%)')]);
  expect(await readFile(testPath(paths[0]))).toEqual(installer('signed'));
  expect(String(report.body)).toContain('31');
  expect(await client.ended).toMatchObject({ code: 0 });
  const steps = batchRecords(school.requests, 'plq_pctopic').flatMap(({ appupgraderesult }) => appupgraderesult ?? []);
  expect(steps).toEqual(expect.arrayContaining(['3', '4', '5', '-1', '6', '7']));
});

test('a pupil can go on if the client cannot install a forced upgrade', async () => {
  answers(UPGRADE, offer({ forceUpdate: 1 }));
  const { client, pageId, call, goToClass } = await start({ installerPublishers: [] });
  await call('Login', '13800001234', '1234', '');
  await client.waitFor(() => client.output.includes('this client cannot install upgrades'));
  expect(await ask(client, pageId, 'UpdateDir', 'startUpdate')).toMatchObject({ PATH: '' });
  await goToClass();
  await homeWindow(client, '/classroom/room');
});

test('a pupil can enter a class if the upgrade service fails, but must skip an offered upgrade first', async () => {
  const { client, call, goToClass } = await start();
  const faults: Answer[] = [
    { status: 500 },
    { body: { errNo: 0, data: { match: 1 } } },
    offer({ forceUpdate: 1, url: plainAddress }),
  ];
  for (const [before, fault] of faults.entries()) {
    answers(UPGRADE, fault);
    await call('Login', '13800001234', '1234', '');
    await client.waitFor(() => client.output.split('先跳过更新').length === before + 2);
  }
  answers(UPGRADE, offer({ forceUpdate: 1, vcname: '1.0.0' }));
  await call('Login', '13800001234', '1234', '');
  await client.waitFor(() => client.output.includes('不需要更新'));
  answers(UPGRADE, { body: '{', endless: true });
  const began = performance.now();
  await goToClass();
  const { id: window } = await homeWindow(client, '/classroom/room');
  expect(performance.now() - began).toBeLessThan(15_000);
  await client.do('close', { window });
  await homeWindow(client);

  answers(UPGRADE, offer());
  await goToClass();
  const page = await upgradePage(client);
  await client.waitFor(() => client.output.includes('更新检测： 需要更新'));
  await page.clicks('跳过更新');
  await expect.poll(() => inSight(client), { timeout: patience }).toEqual(['/home']);
  school.requests.length = 0;
  await goToClass();
  await homeWindow(client, '/classroom/room');
  expect(school.requests.filter(({ path }) => [UPGRADE, INSTALLER].includes(path))).toEqual([]);
});

/** An upgrade is offered at a late login, when the pupil is already in class. */
async function offeredInClass() {
  const { client, call, goToClass } = await start();
  await goToClass();
  const room = await homeWindow(client, '/classroom/room');
  await expect.poll(() => inSight(client), { timeout: patience }).toEqual(['/classroom/room']);
  answers(UPGRADE, offer({ forceUpdate: 1 }));
  await call('Login', '13800001234', '1234', '');
  return { client, room, page: await upgradePage(client) };
}

test('closing the upgrade window does not end the class: the client ends after it', async () => {
  const { client, room, page } = await offeredInClass();
  await page.clicks({ role: 'button', name: '关闭' });
  await expect.poll(async () => (await client.windows()).map(({ id }) => id), { timeout: patience }).toEqual([room.id]);
  await client.do('close', { window: room.id }).catch(() => undefined);
  expect(await client.ended).toMatchObject({ code: 0 });
  expect(client.output).not.toMatch(/unhandledRejection|Caught exception/);
});

test('after a class, the upgrade comes before the home window; if its page crashes, its download ends', async () => {
  const { client, room, page } = await offeredInClass();
  await client.do('close', { window: room.id });
  await client.waitFor(() => client.output.includes('2.0close done'));
  expect(await inSight(client)).toEqual(['/static/update/index.html']);

  answers(INSTALLER, { body: installer('signed'), endless: true });
  await page.clicks('立即升级');
  await school.waitFor(INSTALLER);
  await client.do('crash', { page: (await homeWindow(client, '/update/')).pageId });
  await client.waitFor(() => client.output.includes('The download was stopped'));
  await expect.poll(() => inSight(client), { timeout: patience }).toEqual(['/home']);
});

test('an installer that a page has downloaded is checked in the same way', async () => {
  const { client, pageId, call } = await start();
  const { PATH } = (await ask(client, pageId, 'UpdateDir', 'startUpdate')) as { PATH: string };
  const file = testPath(PATH);
  await mkdir(dirname(file), { recursive: true });
  await writeFile(file, installer('stranger'));
  await call('endUpdate');
  await client.waitFor(() => client.output.includes('it is not signed by the publisher'));
  expect([await opened(client), existsSync(file)]).toEqual([[], false]);

  await writeFile(file, installer('signed'));
  await call('endUpdate');
  expect(await client.ended).toMatchObject({ code: 0 });
  expect(client.output.split('the installer is not opened')).toHaveLength(2);
});

test('a player’s page can download the newer client that it needs, but only the one that was offered', async () => {
  const { client } = await start();
  const { pageId } = await client.do('open', { url: school.url('www', '/elearning/course/videoplayer') }, patience);
  const pupil = new Person(client, pageId);
  const demand = () => client.run(pageId, `GLOBAL_VUE.emit('checkUpdate', true)`);

  const sound = school.answer(PAGE_CHECK, pageOffer({ md5: '0'.repeat(32), tipContent: '更快-#<b>更稳</b>' }));
  await demand();
  await pupil.sees('2、<b>更稳</b>');
  await pupil.sees('更新失败, 请重试下载');
  const { query } = await school.waitFor(PAGE_CHECK);
  expect(query).toMatchObject({ os: 'windows', appId: 'stuwin', vc: '1', winVersion: 'win7' });
  expect(client.output).not.toContain(query.token);
  expect((await school.waitFor(PAGE_REPORT)).query).toMatchObject({ taskId: '31', md5: '0'.repeat(32), upStat: '1' });
  expect(await opened(client)).toEqual([]);

  sound();
  answers(PAGE_CHECK, pageOffer());
  await pupil.clicks('关闭');
  await demand();
  expect(await client.ended).toMatchObject({ code: 0 });
  expect(school.requests.filter(({ path }) => path === PAGE_REPORT)).toHaveLength(1);
});
