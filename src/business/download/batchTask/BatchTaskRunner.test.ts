/*
 * Runs real batches against a school server that is started for this file. A test publishes a
 * package, may set the server's answer for its path, and then starts a batch with `begin` or
 * `run`. The callbacks of the batch are gathered as short texts such as `ended 9` or `end 2/1`,
 * which means two zips done and one failed. The tests compare these with the addresses that were
 * asked and with the files on the disk.
 */
import { existsSync, mkdirSync, readdirSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import type { Answer } from '@school/answers';
import { startSchool } from '@school/server';
import { packagePath, publish } from '@school/services/packages';
import { zipOf } from '@test/support/archives';
import { askedFor, holdBack, newPackage } from '@test/support/courseware';
import { enrol } from '@test/support/units';
import { type BatchConfig, BatchTaskRunner, type DownloadErrorData, endPause } from '.';
import { isUnpacked } from '../receipts';
import { sourceManager, type ZipDoneRecord, type ZipItem } from '../source-manager';

vi.setConfig({ testTimeout: 30_000 });
/**
 * The tests share this server, and some run at the same time, so requests are counted for one
 * package and not in total.
 */
const school = await enrol(await startSchool());
afterEach(() => void vi.useRealTimers());

const laidOut = (...records: object[]): ZipItem[] => sourceManager.layOut(records, 1);
/**
 * What a zip costs that fails to the end: three requests to the first address, then three to a
 * mirror.
 */
const everyAttempt = ['static', 'static', 'static', 'mirror', 'mirror', 'mirror'];

function begin(list: ZipItem[], config: Partial<BatchConfig> = {}) {
  const heard = {
    events: [] as string[],
    errors: [] as (DownloadErrorData | undefined)[],
    done: [] as ZipDoneRecord[],
    reports: 0,
  };
  const runner = new BatchTaskRunner(
    { list, config },
    {
      onProgress: () => heard.reports++,
      onEndSingle: ({ sourceType }) => heard.events.push(`ended ${sourceType}`),
      onError(error, { extData }) {
        heard.events.push(`failed ${extData.sourceType}`);
        heard.errors.push(error);
      },
      onEnd(records, failed) {
        heard.events.push(`end ${records.length}/${failed.length}`);
        heard.done = records;
      },
    },
  );
  // If the last zip fails, the batch ends one turn of the event loop later.
  const over = runner.start().then(() => new Promise<typeof heard>((done) => setImmediate(done, heard)));
  // `over` is handed out without being awaited, so that a test can stop the runner or turn the
  // clock in the middle of a batch.
  return { runner, over };
}

/** Does not wait long between two attempts. */
const run = (list: ZipItem[], config?: Partial<BatchConfig>) => begin(list, { longestPause: 1, ...config }).over;

test('a zip is requested again only when it has become old or wrong', async () => {
  const record = await newPackage(81);
  const [zip] = laidOut(record);
  const again = async (config?: Partial<BatchConfig>) => {
    const { done } = await run([zip], config);
    // The number of requests adds up over the whole test. It stays the same when the zip on the
    // disk is used again, and such a record has a total size of 0.
    return [done[0].useCache, done[0].totalSize > 0, askedFor(school, record).length];
  };
  const age = (days: number) => utimesSync(zip.fullPath, new Date(), new Date(Date.now() - days * 86_400_000));
  expect(await again()).toEqual([false, true, 1]);
  // The stray file must be gone after the next run, which shows that a zip from the cache is
  // unpacked into a fresh folder.
  writeFileSync(join(zip.targetUnzipPath, 'stray'), '');
  age(59);
  expect(await again()).toEqual([true, false, 1]);
  expect([readdirSync(zip.targetUnzipPath), readdirSync(join(zip.targetUnzipPath, '..'))]).toEqual([
    ['own'],
    [`81_${record.digest}`],
  ]);
  age(61);
  expect(await again()).toEqual([false, true, 2]);
  // The content no longer fits the digest. That is accepted while the check is off, and costs a
  // third request once it is on again.
  writeFileSync(zip.fullPath, 'something else');
  // The folder is there from an earlier run, so it does not matter that the zip cannot be unpacked.
  for (const ignoreZip of [true, false]) {
    expect(await again({ ignoreMD5Check: true, ignoreZip })).toEqual([true, false, 2]);
  }
  expect(await again()).toEqual([false, true, 3]);
});

// An error type is a code and the source type, here 81. The fifth row shows that `ignoreMD5Check`
// spares just a zip that is already on the disk; what has been downloaded is checked all the same.
test.concurrent.each<[string, Answer, string | undefined, Partial<BatchConfig>?]>([
  ['a refusal', { status: 503 }, '1004_81'],
  ['a cut body', { body: Buffer.alloc(100_000), cut: true }, '1004_81'],
  ['a body that stands still', { body: 'x', endless: true }, '1004_81', { timeout: 200 }],
  ['another digest', { body: 'other' }, '1005_81'],
  ['another digest, though the cache is not checked', { body: 'other' }, '1005_81', { ignoreMD5Check: true }],
  ['an empty body', { body: '' }, undefined],
])('%s uses up every attempt and is one error', async (_name, answer, errType, config) => {
  const record = await newPackage(81);
  school.answer(packagePath(record), answer);
  const [zip] = laidOut(record);
  const { events, errors } = await run([zip], config);
  expect([events, errors[0]?.errType]).toEqual([['failed 81', 'end 0/1'], errType]);
  if (!answer.endless) expect(askedFor(school, record)).toEqual(everyAttempt);
  expect(existsSync(zip.targetUnzipPath)).toBe(false);
  // No file with the digest in its name may stay behind, or a later run could find the remains of
  // a failed download.
  if (errType) expect(readdirSync(zip.targetPath).filter((name) => name.includes(record.digest))).toEqual([]);
});

test.concurrent.each([
  ['the only address', { cdnUrlList: [] }],
  ['both mirrors', {}],
])('three seconds of refusals from %s cost no package', async (_name, fields) => {
  const record = await newPackage(81);
  let end = 0;
  school.answer(packagePath(record), () => {
    // The three seconds begin with the first request, so the time needed to set up the test does
    // not shorten them.
    end ||= Date.now() + 3000;
    return Date.now() < end ? { status: 503 } : undefined;
  });
  // Uses `begin` for the normal pauses. With the pauses of 1 ms that `run` sets, the attempts
  // could be used up before the three seconds are over.
  expect(await begin(laidOut({ ...record, ...fields })).over).toMatchObject({ events: ['end 1/0'], errors: [] });
});

test.each<[string, (zip: ZipItem, runner: BatchTaskRunner) => unknown]>([
  ['the pupil who tries again', (zip) => endPause(zip)],
  ['another run', (zip) => begin([zip]).over],
  ['the run after one that was stopped', (zip, runner) => (runner.stop(), begin([zip]).over)],
])('%s does not wait for the pause between two attempts', async (_name, act) => {
  const record = await newPackage(81);
  const [zip] = laidOut(record);
  // The first request is refused and the second gets the package, so one pause lies between them.
  school.answer(packagePath(record), () => (askedFor(school, record).length === 1 ? { status: 503 } : undefined));
  // Each pause has a random part, so this tells when one begins.
  const pausing = new Promise<void>((begun) => {
    const random = vi.spyOn(Math, 'random').mockImplementation(() => (begun(), 0));
    onTestFinished(() => random.mockRestore());
  });
  // The pause may last an hour, far beyond the time limit of the test. It can pass only if `act`
  // cuts the pause short.
  const { runner, over } = begin([zip], { longestPause: 3_600_000 });
  await pausing;
  await Promise.all([act(zip, runner), over]);
  expect([askedFor(school, record), isUnpacked(zip)]).toEqual([['static', 'static'], true]);
});

// The size is in KB. 1024 ** 4 KB are 2 ** 50 bytes, more than the disk has room for, so that row
// fails for lack of space, and the small one because of the name `../x`.
test.each([
  [1, '1002_110'],
  [1024 ** 4, '1006_110'],
])('a package of %i KB with a name that climbs is not unpacked: %s', async (resourceSize, errType) => {
  // The size is also written into the archive, so that the two rows publish different packages.
  const record = await publish(110, await zipOf([{ name: 'fine' }, { name: '../x', content: `${resourceSize}` }]));
  const { errors } = await run(sourceManager.layOut([{ ...record, resourceSize }], 2));
  expect([errors[0]?.errType, askedFor(school, record)]).toEqual([errType, everyAttempt]);
  // The other tests lay out under different numbers, so folder 2 holds nothing but what this test
  // leaves. Even the harmless entry `fine` must not be there.
  expect(readdirSync(join(sourceManager.lecturePath, '2'))).toEqual([]);
});

test.runIf(existsSync('/dev/full'))('a disk that fills up is not taken for a bad network', async () => {
  const record = await newPackage(81);
  const [zip] = laidOut(record);
  mkdirSync(zip.targetPath, { recursive: true });
  // On Linux each write to `/dev/full` fails as if the disk were full. The link takes the place of
  // the partial file when the request arrives, just before the body is written.
  school.answer(packagePath(record), () => void symlinkSync('/dev/full', `${zip.fullPath}.partial`));
  expect((await run([zip])).errors).toMatchObject([{ errType: '1003_81' }]);
});

test.runIf(existsSync('/dev/full'))('no room to unpack stays the error when the next zip has none either', async () => {
  const record = await publish(81, Buffer.from('cannot be unpacked'));
  const [zip] = laidOut({ ...record, resourceSize: 1024 ** 4 });
  school.answer(packagePath(record), () => {
    // At the first request there is no zip yet, so it arrives whole and fails at the unpacking
    // with 1006. Later downloads meet the full disk, whose 1003 must not replace that error.
    if (existsSync(zip.fullPath)) symlinkSync('/dev/full', `${zip.fullPath}.partial`);
    return undefined;
  });
  expect((await run([zip])).errors).toMatchObject([{ errType: '1006_81' }]);
});

test('an address that is not a text, and a digest that leads to another folder, fail without a request', async () => {
  const record = await newPackage(81);
  const { errors } = await run(laidOut({ ...record, cdnUrlList: [5] }, { ...record, digest: '../x' }), { parallel: 1 });
  expect(errors).toMatchObject([{ errType: '1005_81', message: '程序错误：url未找到' }, { errType: '1005_81' }]);
  expect(askedFor(school, record)).toEqual([]);
});

test.each<[Partial<BatchConfig>, string[]]>([
  [{}, ['ended 9', 'failed 11', 'end 2/1']],
  [{ whenErrorStop: true }, ['ended 9', 'failed 11']],
  [{ whenErrorStop: true, ignoreSourceType: [11] }, ['ended 9', 'failed 11', 'end 2/1']],
])('one failure among three, with %j', async (config, events) => {
  const records = await Promise.all([9, 11, 81].map((type) => newPackage(type)));
  school.answer(packagePath(records[1]), { body: '' });
  expect((await run(laidOut(...records), { ...config, parallel: 1 })).events).toEqual(events);
  // Three events mean that the batch went on, and 3 - 2 = 1 request for the last zip. Two events
  // mean that it stopped before that zip, with 0 requests.
  expect(askedFor(school, records[2])).toHaveLength(events.length - 2);
});

test('a silent server loses its first attempt after 15 s, and one every 3 s from then on', async () => {
  const record = await newPackage(81);
  holdBack(school, record);
  // `setTimeout` stays real, because the requests and the pauses between attempts must go on while
  // the test turns the clock of the watchdog.
  vi.useFakeTimers({ toFake: ['performance', 'setInterval', 'clearInterval'] });
  const { over } = begin(laidOut(record));
  // The check runs every 3 s and wants more than 15 s of silence. At 15 s the idle time is just
  // equal, so the first attempt is lost at 18 s. A restart is no activity, so each later check
  // takes another.
  for (const [index, ms] of [18_000, 3000, 3000, 3000, 3000, 3000].entries()) {
    // The clock may move only when the next request has arrived. Otherwise a check could hit an
    // attempt that has not asked the server yet.
    await school.waitFor(() => askedFor(school, record).length === index + 1);
    vi.advanceTimersByTime(ms);
  }
  expect(await over).toMatchObject({ events: ['failed 81', 'end 0/1'], errors: [undefined] });
  // No timer may be left, which shows that the watchdog ends with the batch.
  expect([askedFor(school, record), vi.getTimerCount()]).toEqual([everyAttempt, 0]);
});

test('after a stop nothing is requested or reported', async () => {
  const [first, second] = await Promise.all([newPackage(81), newPackage(9)]);
  holdBack(school, first);
  const { runner, over } = begin(laidOut(first, second), { parallel: 1 });
  // The first zip must be on its way before the stop. With `parallel: 1` the second has not begun,
  // and it must not begin afterwards.
  await school.waitFor(packagePath(first));
  runner.stop();
  expect((await over).events).toEqual([]);
  expect([askedFor(school, first), askedFor(school, second)]).toEqual([['static'], []]);
});

test('if a class needs a zip that is already being fetched ahead of it, it reports that progress', async () => {
  const record = await newPackage(81);
  const release = holdBack(school, record);
  const ahead = begin(laidOut(record), { ignoreZip: true });
  await school.waitFor(packagePath(record));
  vi.useFakeTimers({ toFake: ['performance'] });
  const { over } = begin(laidOut(record));
  // The turned clock begins at 0.
  vi.advanceTimersByTime(3_600_000);
  release();
  // A batch of one zip reports progress only while it downloads. The hour puts both runs past the
  // limit of one report a second, and then the clock stands still, so each reports exactly once.
  for (const heard of [await ahead.over, await over]) expect(heard).toMatchObject({ reports: 1, events: ['end 1/0'] });
});

test('runs that want one zip at the same time fetch it once; HD packages share their folder', async () => {
  const [one, other] = await Promise.all([newPackage(25, { a: '' }), newPackage(26, { b: '' })]);
  // Both lessons want both packages at once. Each folder must end up with the files of the two
  // packages, so neither may clear away what the other has unpacked.
  await Promise.all([3, 4].map((id) => run(sourceManager.layOut([one, other], id))));
  expect(askedFor(school, one)).toEqual(['static']);
  for (const id of [3, 4]) expect(readdirSync(sourceManager.makeHDPath(id))).toEqual(['a', 'b', 'own']);
});
