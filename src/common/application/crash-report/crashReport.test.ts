/*
 * Covers a crash record from the start of the reporter to its upload. Each test works on reporters
 * from watched(), which let it set off a crash by hand, and the second test sends the resulting
 * files to a school server that runs inside the test. Both tests change shared state such as
 * runtimeConfig and localData, so the order of the steps in them matters.
 */
import { readdirSync } from 'node:fs';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startSchool } from '@school/server';
import { CRASH_PATH } from '@school/services/crashes';
import { enrol } from '@test/support/units';
import { CrashReporter } from '@/addons/natives/crashReporter';
import { APP_USER_LOCAL_Crash_LOG_PATH as folder } from '@/config/paths';
import { runtimeConfig } from '@/config/runtimeConfig';
import { localData } from '@/data/localData';
import { memoryData } from '@/data/memoryData';
import { CrashReport } from '.';
import { sendCrashes } from './sendCrashes';

const school = await enrol(await startSchool());

function watched() {
  const watch = { crash: (_error: unknown, _origin: string) => {} };
  // The reporter passes in the function that takes crashes. It is kept in watch.crash, so that a
  // test can call it as a dying page would.
  const reporter = new CrashReporter((crashed) => {
    watch.crash = crashed;
    return () => {};
  });
  return { watch, reporter, report: new CrashReport(reporter) };
}

test('the start record names time, user and kind, and the start is repeated until it succeeds', () => {
  vi.setSystemTime(new Date(2024, 2, 5, 14, 7, 9));
  onTestFinished(() => void vi.useRealTimers());
  const { report, reporter } = watched();
  // Only the first start answers 2, which leaves isCreated false, so the second _report starts
  // again. That one succeeds, and the third _report does nothing: two calls in all.
  const start = vi.spyOn(reporter, 'InitCrashRpt').mockReturnValueOnce(2);
  report._report('V2', 'https://client.invalid/new-front-win-client/index.html');
  localData.set('appInfo', { uid: '' });
  memoryData.set('uid', 77);
  report._report('BV');
  report._report('BV');
  const logId = 'korvani_electron{2024}-03-05_14:07:09_0_defwin7_BeforeClass';
  expect(start.mock.calls).toMatchObject([
    [{ logId, uid: '0', did: '0', version: '8.4.0_804000', isUpLoad: false }],
    [{ uid: 77, trueUid: '', did: '' }],
  ]);
});

test('a crash of a released client waits until the school has taken it, once; others stay on the machine', async () => {
  const [ofTest, released] = [watched(), watched()];
  ofTest.report._report('BV');
  // The record reads envType when the reporter starts, so ofTest, started before this line, does
  // not wait for upload, while released does.
  runtimeConfig.envType = 'Release';
  released.report._report('BV');
  const undo = school.answer(CRASH_PATH, { status: 500, body: { errNo: 1 } });
  for (const { watch } of [ofTest, released]) watch.crash(new Error('token=abcdefgh'), 'page');
  await sendCrashes(folder);
  undo();
  school.requests.length = 0;
  // The refused record kept its name and is tried again. Of two calls at once, the later finds it
  // already renamed, so the school gets one request.
  await Promise.all([sendCrashes(folder), sendCrashes(folder)]);
  expect(school.requests.map(({ body }) => String(body))).toEqual([expect.stringContaining('token=***')]);
  expect(readdirSync(folder).map((name) => name.replace(/^[^.]*/, ''))).toEqual(['.log', '.log']);
});
