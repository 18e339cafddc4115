// The school has moved its services to another host, which only the cloud rules name.
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import type { Answer } from '@school/answers';
import { hosts } from '@school/names';
import { startSchool } from '@school/server';
import { atSchool, changes, courses, now, pupil, secondsOf } from '@school/world';
import { type Client, startClient } from '@test/support/client';
import { homeWindow, patience, schoolOfFile } from '@test/support/home';
import { startRouter } from '@test/support/router';
import { testFolder } from '@test/support/tracks';
import { HomeApp, startHomeApp } from './homeApp';

vi.setConfig({ testTimeout: 180_000, hookTimeout: 120_000 });

const RULES = '/tevconf/cloud/frontreqctrl';
let hasMoved = true;
const moved = /^\/(frontcourse|study|teachclass|teachcourse)\//;

const school = await schoolOfFile(startSchool);
const router = await startRouter(school);
const { runtime } = router;
const dataDir = await testFolder();

beforeAll(async () => {
  const app = await startHomeApp(school, { runtime, dataDir });
  await app.client.kill('SIGTERM');
  const patterns = ['/frontcourse/', '/study/', '/teachclass/', '/teachcourse/'];
  const cfg = [{ domain: hosts.api, patterns }];
  school.answer(RULES, () => ({ body: { errNo: 0, data: hasMoved ? { cfg } : [] } }));
  school.answer({ path: moved }, ({ host }) => (host === hosts.api || !hasMoved ? undefined : { status: 404 }));
});

/** Waits until the home page shows the pupil and the pupil's courses, and returns how often it was loaded. */
async function loadsUntilRight(client: Client): Promise<number> {
  const { id, pageId } = await homeWindow(client);
  const app = new HomeApp(client, id, pageId);
  await app.isUp();
  await app.person.clicks('学习');
  await app.person.sees(courses.fractions.name);
  await app.person.clicks('我的');
  await app.person.sees(pupil.nickname);
  await client.kill('SIGTERM');
  return school.requests.filter(({ path, method }) => path === '/home' && method === 'GET').length;
}

test('after a start without a network, the home page finds them', async () => {
  router.set('refused');
  const client = await startClient({ school, runtime, dataDir });
  await homeWindow(client, '/new-front-win-client/');
  router.set('up');
  await loadsUntilRight(client);
});

test.each<[string, Answer]>([
  ['is lost', { drop: true }],
  ['is an error', { status: 502 }],
  ['is a refusal', { body: { errNo: 1 } }],
])('the home page loads once and finds them if the first answer of the rule service %s', async (_, answer) => {
  let asked = 0;
  onTestFinished(school.answer(RULES, () => (asked++ === 0 ? answer : undefined)));
  const client = await startClient({ school, runtime, dataDir });
  expect(await loadsUntilRight(client)).toBe(1);
});

test('a home page that came before the rules finds them, too', async () => {
  const undo = school.answer(RULES, { drop: true });
  const client = await startClient({ school, runtime, dataDir });
  const { pageId } = await homeWindow(client);
  await client.run(pageId, `document.addEventListener('visibilitychange', () => (window.isAskedAgain = true))`);
  await school.waitFor({ path: moved }, patience);
  undo();
  await client.waitFor(() => client.run(pageId, 'window.isAskedAgain'), patience);
  expect(await loadsUntilRight(client)).toBe(1);
});

test('a client that stays open while the school moves at night knows the day in the morning', async () => {
  onTestFinished(() => void Object.assign(changes, { clockAhead: 0 }));
  hasMoved = false;
  const app = await startHomeApp(school, { runtime, dataDir });
  const today = (): string => atSchool(now()).format('YYYY-MM-DD');
  changes.clockAhead = secondsOf(atSchool(now()).add(1, 'day').startOf('day')) - 15 - now();
  await app.reload('/study-center/index');
  const yesterday = today();
  const shownDay = `document.querySelector('.timeline-item.active')?.dataset.id`;
  expect(await app.until(shownDay)).toBe(yesterday);
  // The page waits for one to two minutes between its requests.
  await app.run(
    `{ const start = setTimeout; setTimeout = (work, ms, ...rest) => start(work, ms >= 60_000 ? ms / 60 : ms, ...rest); }`,
  );
  hasMoved = true;
  await app.client.waitFor(async () => (await app.run(shownDay)) !== yesterday, patience);
  expect([await app.run(shownDay), today() > yesterday]).toEqual([today(), true]);
});
