/*
 * Runs DownloadManager against a school server started for these tests, and checks the reports,
 * the files on the disk and the requests that reach the server. The server and the lesson counter
 * are shared by the tests, while every test starts with a new manager and a new lesson id. The
 * helpers turn the manager's callbacks into promises. Tests about overlapping runs hold back the
 * answer for one package, wait until it has been requested, act, and then release it, so the
 * overlap does not depend on timing.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { clearListener, PCStageSwitch } from '@/business/room/stage';
import { apmTool, Tracing } from '@/common/monitor';
import { runtimeConfig } from '@/config/runtimeConfig';
import { localData } from '@/data/localData';
import { memoryData } from '@/data/memoryData';
import type { DownloadReport, PackageOutcome } from '@/enum/courseware';
import globalEventHub, { IAppGlobalEventEnum as Event } from '@/lifecycle/AppEvent';
import type { Answer } from '@school/answers';
import { startSchool } from '@school/server';
import { packagePath, type PackageRecord } from '@school/services/packages';
import { askedFor, enciphered, holdBack, lectureConfig, newPackage } from '@test/support/courseware';
import { enrol } from '@test/support/units';
import { DownloadManager } from './downloadManager';
import type { Reporter } from './lectureDownload';
import { PreDownload } from './lecturePredownload';
import { sourceManager } from './source-manager';

vi.setConfig({ testTimeout: 30_000 });
const school = await enrol(await startSchool());

let manager: DownloadManager;
let id = 0;
/**
 * Replaces both switches at once. With `open` at 0 the manager uses `sourceList`, and with
 * `cosCpy` at 0 `runLectureDownload` sets `hdSourceCopy` to true.
 */
const setSwitch = (open: number, cosCpy: number) =>
  localData.set('GRAY_CONFIG', { ZUZEVOZ_OPTIMIZE: { open, cosCpy } });

beforeEach(() => {
  // A new id gives each test lesson folders of its own, so that files left by an earlier test
  // cannot pass for its results.
  id++;
  manager = new DownloadManager();
  manager.init();
  setSwitch(1, 1);
  // This is merged over the manager's defaults, which would fetch two packages at a time. With one
  // at a time, the order of reports and requests can be predicted.
  runtimeConfig.lectureDownload = { parallel: 1, longestPause: 1 };
  // Progress reports depend on the clock, which moves only when a test moves it.
  vi.useFakeTimers({ toFake: ['performance'] });
});
afterEach(() => {
  // Removes the listeners that `init` has put on the event hubs. Otherwise managers of earlier
  // tests would still react when a later test leaves the room.
  manager.destroy();
  vi.useRealTimers();
});

/** Returns all reports of a run. */
const reportsOf = (start: (report: Reporter) => void) =>
  new Promise<DownloadReport['parameters'][]>((done) => {
    // The promise settles only at `finish` or `downloadError`. A run that is stopped before either
    // of them leaves it pending, so a test must not await such a run.
    const heard: DownloadReport['parameters'][] = [];
    start(({ event, parameters }) => {
      heard.push(parameters);
      if (event === 'finish' || event === 'downloadError') done(heard);
    });
  });

const main = (entry: object) => reportsOf((report) => manager.runLectureDownload(lectureConfig(id, entry), report));
const single = (tid: number) => reportsOf((report) => manager.runLectureSingleDownload(tid, report));
const idle = () => new Promise<PackageOutcome[]>((done) => manager.runLectureIdleDownload({}, done));
/**
 * The folder of a package in the old list, named by type and digest. Interactions of the split
 * format lie in `<id>/2/<tid>` instead, and there a changed version has the same folder as its
 * predecessor.
 */
const folderOf = ({ sourceType, digest }: PackageRecord) =>
  join(sourceManager.lecturePath, `${id}/${sourceType}_${digest}`);

/** Four interactions. The first one is fetched before the class. */
async function splitLesson() {
  const resourcePackageList = await Promise.all([1, 2, 3, 4].map((tid) => newPackage(2, {}, tid)));
  // The two lists have different types, so the types in a report show which format was used: 85
  // comes only from the old list, 81 only from the split one.
  const [softwarePackageList, sourceList] = [[await newPackage(81)], [await newPackage(85)]];
  return { resourceSplitConfig: 1, downloadVolume: 25, softwarePackageList, resourcePackageList, sourceList };
}

test('a whole run, report by report; a skin that fails is only listed', async () => {
  // Both switches are off, so the old list is fetched, and the files of the HD package are also
  // copied into the Cocos package.
  setSwitch(0, 0);
  const [skin, lost, ui, ai, hd, cocos] = await Promise.all([
    newPackage(11),
    newPackage(12),
    newPackage(9),
    newPackage(5, { 'model.json': enciphered('{"层":3}') }),
    newPackage(25, { 'art/a.png': 'picture' }),
    newPackage(81, { 'assets/art/b.png': 'kept' }),
  ]);
  school.answer(packagePath(lost), { status: 404 });
  // The clock jumps when the last package is requested. This lets one progress report through and
  // also gives the duration of 1001 that is expected below.
  school.answer(packagePath(cocos), () => void vi.advanceTimersByTime(1001));
  localData.set('PC_THEME_CONFIG', { [id]: { 12: 'earlier' }, other: { 11: 'its own' } });
  // The sizes add up to 50 + 5 × 10 = 100. When the last package is requested, skin, ui, ai and hd
  // have arrived, and 50 + 10 + 10 + 10 gives the expected progress of 80. The lost skin adds
  // nothing.
  const sourceList = [skin, lost, ui, ai, hd, cocos].map((record, at) => ({ ...record, resourceSize: at ? 10 : 50 }));

  const [points, traced] = [vi.spyOn(apmTool, '_log2APMV2'), vi.spyOn(Tracing, 'setTackingData')];
  const plain = { errNo: 0, errType: '', errMsg: '' };
  const networkspeed = expect.any(Number) as number;
  const ended = { ...plain, progress: 100, networkspeed, step: 0 };
  const done = [skin, ui, ai, hd, cocos].map((one) => ({ path: folderOf(one), sourceType: one.sourceType, status: 2 }));
  const failure = { sourceType: 12, status: 3, errMsg: 'Response status was 404', errType: '1004_12' };
  expect(await main({ sourceList })).toEqual([
    { ...plain, event: 'finishOne', progress: 0, sourceType: 11 },
    { ...plain, event: 'finishOne', progress: 0, sourceType: 9 },
    { ...plain, event: 'download', progress: 80, networkspeed },
    { ...ended, event: 'download', allDoneList: [...done, { ...failure, path: join(sourceManager.zipPath, '12') }] },
    { ...ended, event: 'finish', uiPackagePath: folderOf(ui), AIModelPath: folderOf(ai) },
  ]);

  const read = (record: PackageRecord, name: string) => readFileSync(join(folderOf(record), name), 'utf8');
  expect([read(ai, 'model.json'), memoryData.get('AIModelPath')]).toEqual(['{"层":3}', folderOf(ai)]);
  // `art/a.png` comes from the HD package and lands below `assets` in the Cocos folder, next to
  // the picture that the Cocos package brought itself.
  expect([read(cocos, 'assets/art/a.png'), read(cocos, 'assets/art/b.png')]).toEqual(['picture', 'kept']);
  // Only the skin that has arrived is entered. The lost one keeps its earlier entry, and other
  // lessons keep theirs.
  const skins = { [id]: { 11: folderOf(skin), 12: 'earlier' }, other: { 11: 'its own' } };
  expect(localData.get('PC_THEME_CONFIG')).toEqual(skins);
  expect([...points.mock.calls, ...traced.mock.calls]).toEqual([
    [{ point: 'lecture_download_cache', cacheCount: 0, fullCount: 6 }],
    [{ point: 'lecture_download_time', duration: 1001 }],
    ['coursewareresult', 1],
    ['coursewareresult', 2],
  ]);
  // `step` tells how much was in the cache: 0 for nothing, 1 for a part as here, where only `ui`
  // is present, and 2 for everything.
  expect((await main({ sourceList: [ui, await newPackage(81)] })).at(-1)).toMatchObject({ step: 1 });
});

const programError = '下载失败，程序存在错误，请重试～';

test.each([
  ['no packages', undefined, '1005', `${programError} 1005_`],
  ['no address', { url: undefined, cdnUrlList: [] }, '1005', `${programError} 1005_81`],
  ['no digest', { digest: '' }, '1005', `${programError} 1005_81`],
  ['a digest that climbs', { digest: '../../../x' }, '1005', `${programError} 1005_81`],
  ['more than the disk holds', { resourceSize: 1024 ** 4 }, '1003', '下载失败，存储空间不足，释放空间后重试吧～'],
])('a lesson with %s is refused before any request', async (_name, fields, errType, errMsg) => {
  // The good package stands first in the list. That it is never requested shows that the whole
  // list is checked before the first download starts.
  const [fine, record] = await Promise.all([newPackage(9), newPackage(81)]);
  const reports = await main({ sourceList: fields && [fine, { ...record, ...fields }] });
  expect(reports).toEqual([{ event: 'downloadError', progress: 0, errNo: -1, errType, errMsg }]);
  expect(askedFor(school, fine)).toEqual([]);
});

test('only packages that are still missing need space on the disk', async () => {
  const [present, missing] = await Promise.all([newPackage(81), newPackage(110)]);
  const large = (record: PackageRecord) => ({ ...record, resourceSize: 100 * 1024 });
  const lastOf = async (...list: PackageRecord[]) => (await main({ sourceList: list.map(large) })).at(-1);
  // A missing package of this size is accepted with 601 and refused with 600. With 600 the first
  // package still passes, because it is in the cache by then.
  const free = vi.spyOn(sourceManager, 'getCacheDiskSpace').mockReturnValue(601);
  // The source manager is shared by all tests, so the real method must come back even if an
  // expectation fails.
  onTestFinished(() => free.mockRestore());
  expect(await lastOf(present)).toMatchObject({ event: 'finish' });
  free.mockReturnValue(600);
  expect(await lastOf(present)).toMatchObject({ event: 'finish', step: 2 });
  expect(await lastOf(present, missing)).toMatchObject({ errType: '1003' });
});

test('a package that fails without a reason is reported with the general error', async () => {
  const record = await newPackage(81);
  school.answer(packagePath(record), { body: '' });
  const errMsg = '下载失败，网络不稳定，尝试更换网络重试吧～ -1';
  expect(await main({ sourceList: [record] })).toMatchObject([{ errType: '-1', errMsg }]);
  expect(Tracing.getTackingData().coursewareresult).toBe(-1);
});

test('the split format needs the switch, except in an AI room', async () => {
  // No lesson has been laid out yet, so the idle list is empty and the answer comes at once.
  expect(await idle()).toEqual([]);
  const lesson = await splitLesson();
  // The list of outcomes is in the last report but one. The `finish` report after it has none.
  const typesOf = (reports: DownloadReport['parameters'][]) =>
    reports.at(-2)?.allDoneList?.map((one) => one.sourceType);
  setSwitch(0, 0);
  expect([typesOf(await main(lesson)), await idle()]).toEqual([[85], []]);
  // This entry never reads the switches. It fetches the split lists although `open` is 0, and it
  // keeps `hdSourceCopy` false although `cosCpy` is 0.
  const reports = await reportsOf((report) => manager.lectureDownload({ ...lesson, curResourceId: id }, report));
  expect(typesOf(reports)).toEqual([81, 2]);
  expect(sourceManager.getNowRuntimeContainerConf(id)[0]).toMatchObject({ hdSourceCopy: false });
});

test('the idle run goes on after a failure, and leaves out single packages that are being fetched', async () => {
  const lesson = await splitLesson();
  const [, broken, urgent] = lesson.resourcePackageList;
  await main(lesson);
  school.answer(packagePath(broken), { body: 'other' });
  const release = holdBack(school, urgent);
  const isReady = () => manager.checkSingleFinished(manager.queryTidSource(3)!);
  // Both calls must come before the idle run, which leaves out only the packages that are being
  // fetched when it starts. The second call joins the first, hence the single request at the end.
  const waiting = [single(3), single(3)];
  // Outcomes are not in the order of the list: the package that failed stands after the one that
  // arrived.
  expect(await idle()).toMatchObject([
    { tid: 4, status: 2, path: join(sourceManager.lecturePath, `${id}/2/4`) },
    { tid: 2, status: 3, errType: '1005_2' },
  ]);
  expect(isReady()).toBe(false);
  release();
  for (const reports of await Promise.all(waiting)) expect(reports.at(-1)).toMatchObject({ event: 'finish', step: 0 });
  expect([isReady(), askedFor(school, urgent)]).toEqual([true, ['static']]);
});

test.each<[string, tid: number, Answer | undefined, object]>([
  ['has come', 4, undefined, { event: 'finish' }],
  ['could not be had', 4, { status: 404 }, { errType: '1004_2' }],
  ['is unknown', 99, undefined, { errMsg: '没有找到对应资源！', errType: '1007' }],
])('the idle run brings the rest when the package for a signal %s', async (_name, tid, answer, outcome) => {
  const lesson = await splitLesson();
  // The main run has fetched tid 1, so the idle run holds 2, 3 and 4 and is stuck at 2 while the
  // signal asks for another package.
  const [, slow, , urgent] = lesson.resourcePackageList;
  await main(lesson);
  const release = holdBack(school, slow);
  if (answer) school.answer(packagePath(urgent), answer);
  const rest = idle();
  await school.waitFor(packagePath(slow));
  // The signal gets its final report while tid 2 is still held back, so it does not wait for the
  // idle run.
  expect((await single(tid)).at(-1)).toMatchObject(outcome);
  release();
  // The package of the signal is also listed by the idle run, with status 3 if it could not be
  // had.
  expect(await rest).toMatchObject([2, 3, 4].map((one) => ({ tid: one, status: answer && one === 4 ? 3 : 2 })));
});

test('a package that a signal needs is not fetched anew if it is on its way already', async () => {
  const lesson = await splitLesson();
  const [, slow] = lesson.resourcePackageList;
  await main(lesson);
  const release = holdBack(school, slow);
  const rest = idle();
  await school.waitFor(packagePath(slow));
  const urgent = single(2);
  release();
  // One request in all shows that the signal used the download that the idle run had begun.
  expect([(await urgent).at(-1), askedFor(school, slow)]).toMatchObject([{ event: 'finish' }, ['static']]);
  expect(await rest).toHaveLength(3);
});

test('a lesson that is interrupted by a signal still ends', async () => {
  // A volume of 100 puts all four interactions into the main list, so the signal takes tid 4 out
  // of a run that still has to count it to reach 100.
  const lesson = { ...(await splitLesson()), downloadVolume: 100 };
  const [slow] = lesson.softwarePackageList;
  const release = holdBack(school, slow);
  const whole = main(lesson);
  await school.waitFor(packagePath(slow));
  await single(4);
  release();
  expect((await whole).at(-1)).toMatchObject({ event: 'finish', progress: 100 });
});

test.each([
  ['the container has left it', false],
  ['the client has been started again', true],
])('an interaction that the school changes twice stays on the disk until %s', async (_name, isNewStart) => {
  // Decides whether the container still shows tid 7. The manager asks again at each
  // `dropOutdated`, so changing the variable is enough.
  let isShown = true;
  manager.destroy();
  manager = new DownloadManager({ isShown: (tid) => isShown && tid === 7 });
  const versions = await Promise.all(['1', '2', '3'].map((page) => newPackage(2, { page }, 7)));
  const softwarePackageList = [await newPackage(81)];
  const lesson = (record: PackageRecord) =>
    main({ resourceSplitConfig: 1, softwarePackageList, resourcePackageList: [record], downloadVolume: 100 });
  // All three versions have the same folder. As the first is on show, the later ones are fetched
  // but not unpacked over it.
  for (const record of versions) {
    await lesson(record);
    manager.dropOutdated();
  }
  const { targetUnzipPath } = manager.queryTidSource(7)!;
  const page = () => existsSync(targetUnzipPath) && readFileSync(join(targetUnzipPath, 'page'), 'utf8');
  expect(page()).toBe('1');
  isShown = false;
  if (isNewStart) {
    manager = new DownloadManager();
    await lesson(versions[2]);
  } else {
    // The old folder is removed in the background, so the test polls until it has gone before it
    // asks for the package again.
    manager.dropOutdated();
    await expect.poll(page).toBe(false);
    await single(7);
  }
  // Version 3 is unpacked from the zip that its lesson had already fetched, so there is no second
  // request.
  expect([page(), askedFor(school, versions[2])]).toEqual(['3', ['static']]);
});

test.each([
  ['an interaction', 2],
  ['an HD package', 25],
])('%s that the school has changed is not ready, though its zip and a folder are there', async (_name, type) => {
  const [older, newer] = await Promise.all(['old', 'new'].map((page) => newPackage(type, { page }, 7)));
  const softwarePackageList = [await newPackage(81)];
  const lesson = (record: PackageRecord, downloadVolume: number) =>
    main({ resourceSplitConfig: 1, softwarePackageList, resourcePackageList: [record], downloadVolume });
  const isReady = () => manager.checkSingleFinished(manager.queryTidSource(7)!);
  await lesson(older, 100);
  // With a volume of 0 the interaction stays in the idle list, so this lesson fetches and unpacks
  // nothing of it. The package must still be ready from the run before.
  await lesson(older, 0);
  expect(isReady()).toBe(true);
  // Puts the new zip into the cache but does not unpack it. The folder still has the old page, so
  // the zip alone must not make the package ready.
  await new Promise((done) => new PreDownload().startPreDownload([{ id, lecture: [newer] }], done));
  await lesson(newer, 0);
  const page = join(manager.queryTidSource(7)!.targetUnzipPath, 'page');
  expect(isReady()).toBe(false);
  // A folder that several packages share is not removed because one of them has changed.
  await expect.poll(() => existsSync(page)).toBe(type === 25);
  await single(7);
  expect([isReady(), readFileSync(page, 'utf8')]).toEqual([true, 'new']);
});

test('what an earlier run has unpacked is unpacked anew, because a power cut may have emptied it', async () => {
  const record = await newPackage(2, { page: 'slide' }, 7);
  const softwarePackageList = [await newPackage(81)];
  await new Promise((done) => new PreDownload().startPreDownload([{ id, lecture: [record] }], done));
  await main({ resourceSplitConfig: 1, softwarePackageList, resourcePackageList: [record], downloadVolume: 0 });
  const item = manager.queryTidSource(7)!;
  const page = join(item.targetUnzipPath, 'page');
  // Writes a page and a receipt that names the right zip, as an earlier run would have left them.
  // The receipt must not be believed, because this run has not unpacked anything.
  for (const [path, content] of [[page, ''] as const, [item.receiptPath!, item.fileName] as const]) {
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, content);
  }
  expect(manager.checkSingleFinished(item)).toBe(false);
  await single(7);
  expect([manager.checkSingleFinished(item), readFileSync(page, 'utf8')]).toEqual([true, 'slide']);
  // The zip from the download before the class is unpacked, so the package is requested only once.
  expect(askedFor(school, record)).toEqual(['static']);
});

test('slides without a tid do not spoil the old list of a lesson that offers the split format', async () => {
  setSwitch(0, 0);
  // The lesson declares the split format, but the switch is off, so the old list is fetched. It is
  // still laid out with `reSourceSplit` set, which is where a slide without a tid could cause
  // trouble.
  const reports = await main({ resourceSplitConfig: 1, sourceList: [await newPackage(2)] });
  expect(reports.at(-1)).toMatchObject({ event: 'finish' });
});

// In the first case the stage listeners are dropped before the stage changes, as when a room is
// really left. The other two start a second idle run, so more than one run has to be stopped.
test.each<[string, () => unknown]>([
  ['leaving the room', () => (clearListener(), PCStageSwitch('EXIT_ROOM'))],
  [
    'leaving with the stage as it is, after a second idle request',
    () => (void idle(), globalEventHub.emit(Event.APP_CLASS_OVER)),
  ],
  ['a new lesson, after a second idle request,', () => (void idle(), main({}))],
])('%s stops the idle run, also after a single package has ended', async (_name, act) => {
  const lesson = await splitLesson();
  const [, , slow, last] = lesson.resourcePackageList;
  await main(lesson);
  const release = holdBack(school, slow);
  const answered = vi.fn();
  // Tid 2 is fetched as a single package, so the idle run has only 3 and 4. When the single one
  // ends, the manager resumes its runs, and stopping must still work after that.
  const first = single(2);
  manager.runLectureIdleDownload({}, answered);
  await Promise.all([first, school.waitFor(packagePath(slow))]);
  await act();
  release();
  // If the idle run had gone on, the zip would be in the cache, and another manager would not request it.
  manager.destroy();
  manager = new DownloadManager();
  expect((await main({ sourceList: [slow] })).at(-1)).toMatchObject({ step: 0 });
  // A stopped run does not call back, and the package after the one that was held back is never
  // requested.
  expect([answered.mock.calls, askedFor(school, last)]).toEqual([[], []]);
  expect(existsSync(join(sourceManager.lecturePath, `${id}/2/3`))).toBe(false);
});
