// A school that accepts requests but does not answer them. Each case has its own school and client, so that all cases
// wait at the same time. ../host/loads.test.ts covers in detail what counts as a failed load.
import { expect, onTestFinished, test, vi } from 'vitest';
import type { Answer, Matcher } from '@school/answers';
import type { School } from '@school/server';
import { startClient } from '@test/support/client';
import { homeWindow, patience } from '@test/support/home';
import { startTrialSchool } from '@test/support/trial/school';
import { Pupil } from '../room/classes';

vi.setConfig({ testTimeout: 180_000 });

const never: Answer = { delayMs: 600_000 };
const ROOM = '/classroom/room';

async function schoolThat(...answers: [Matcher, Answer][]): Promise<School> {
  const school = await startTrialSchool();
  onTestFinished(() => school.close());
  for (const [matcher, answer] of answers) school.answer(matcher, answer);
  return school;
}

/** Leads a client to the point where it has to wait, and returns a check of what follows. */
type Road = Promise<() => Promise<unknown>>;

let isEmptySeen = false;

async function homeGivesWay(answer: Answer): Road {
  const school = await schoolThat(['/home', answer]);
  const client = await startClient({ school });
  await school.waitFor('/home', patience);
  return () =>
    client.waitFor(async () => {
      const seen = (await client.windows()).filter(({ visible }) => visible);
      // The launch window must stay until another window has something to show.
      if (seen.some(({ url }) => url.includes('/home'))) isEmptySeen = true;
      return seen.some(({ url }) => url.includes('/new-front-win-client/'));
    }, patience);
}

async function classEnds(answer: Answer): Road {
  const pupil = await Pupil.start(await schoolThat([ROOM, answer]));
  await pupil.client.do('dialog', { answer: 0 });
  await pupil.enter({ enter: pupil.roomUrl({ lessonId: 1 }) });
  return async () => {
    const box = await pupil.client.waitFor(async () => (await pupil.client.do('dialogs'))[0], patience);
    expect(box.title).toBe('直播间异常');
    await pupil.atHome();
    expect(await pupil.client.do('awake')).toEqual([]);
  };
}

async function classGoesOn(): Road {
  const body = '<h1>Lesson</h1><img src="/portrait.png">';
  const pupil = await Pupil.start(await schoolThat([ROOM, { body }], ['/portrait.png', never]));
  await pupil.enter({ enter: pupil.roomUrl({ lessonId: 1 }) });
  const { pageId } = await pupil.inRoom(1);
  return async () => {
    await pupil.client.waitFor(() => pupil.client.run(pageId, 'performance.now() > 22_000'), patience);
    expect(await pupil.client.do('dialogs')).toEqual([]);
  };
}

async function startGoesOn(): Promise<void> {
  const school = await schoolThat([() => true, never], ['/home', { body: '<title>Home</title>Lessons' }]);
  const client = await startClient({ school });
  await client.waitFor(async () => (await client.windows()).some(({ url }) => url.includes('/home')), patience);
  expect(Date.now() - school.requests[0].time).toBeLessThan(20_000);
  await homeWindow(client);
}

test('a page that stays empty is replaced, and a class is not ended because a picture does not come', async () => {
  const checks = [await classGoesOn(), await classEnds(never), await homeGivesWay(never)];
  await startGoesOn();
  for (const check of checks) await check();
  expect(isEmptySeen).toBe(false);
});

test('a class or home page that is answered without a document is replaced, too', async () => {
  const checks = [await classEnds({ status: 204 }), await homeGivesWay({ status: 204 })];
  for (const check of checks) await check();
});
