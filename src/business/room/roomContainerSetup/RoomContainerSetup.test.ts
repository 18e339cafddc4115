/*
 * Runs a container setup in a test room against pages, signals and downloads that each test
 * controls. `open` builds the room without beginning it; `begin` then enters the stage, starts the
 * update bus and bootstraps the setup. Signals go in through `SP_ON_MESSAGE`, downloads end when a
 * test calls the report function that was kept for them, and the clock moves only as far as
 * `settle` takes it. What the pages were told is read back from the room, and what the room page
 * was sent from `updates`. User state and the served folder are shared by the tests.
 */
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { containerMethod } from '@/business/container/ContainerMethod';
import { downloadManager } from '@/business/download/downloadManager';
import { type RuntimeContainerConf, sourceManager, type ZipItem } from '@/business/download/source-manager';
import { TidResourceDownload } from '@/business/download/TidResourceDownload';
import { runtimeConfig } from '@/config/runtimeConfig';
import { appState } from '@/data/appState';
import { commonData } from '@/data/commonData';
import { localData } from '@/data/localData';
import type { DownloadReport } from '@/enum/courseware';
import { host } from '@/shell';
import { eventHub } from '@/utils/events';
import { ContainerRoom, packageFolder, settle } from '@test/support/containers';
import { LectureUpdateBus } from '../lecture/LectureUpdateBus';
import { getNowStage, PCStageSwitch } from '../stage';
import { RoomContainerSetup } from './RoomContainerSetup';

// Vitest lifts this above the imports, so the modules under test already load with an empty table
// of page scripts.
vi.mock('@/common/application/windows/pageScripts', () => ({ pageScripts: () => ({}) }));

// The uid is the one that a page must later receive as `uid` and `cuid`. Course-ware lies under
// the served folder; the row with `/etc` lies outside it.
beforeAll(() => {
  appState._bootstrap();
  appState._setUserState({ uid: 7 });
  host.session.serveFolder('/lecture');
});

/**
 * `signals` maps a `sig_no` to the signal type it has for this container. With `{ 3: 3, 4: 2 }`,
 * signal 3 arrives as type 3 and signal 4 as type 2, which are the numbers that the notices show.
 */
const conf = (sourceType: number, signals: Record<number, number>, more = {}): RuntimeContainerConf => ({
  path: packageFolder(signals),
  sourceType,
  sourceTypeName: '',
  containerName: sourceManager.queryContainerNameByType(sourceType),
  resourcePath: '/lecture/1/2/',
  ...more,
});

/**
 * Source type 81 is permanent and starts with the lecture, while 106 waits for a signal. The real
 * `isPremanent` decides this.
 */
const course = (more = {}) => conf(81, { 1: 1, 2: 2 }, { hdSourceCopy: true, ...more });
const quiz = () => conf(106, { 3: 3, 4: 2, 5: 4 });

/**
 * Nothing starts here, so a test can still silence a page or add a callback before it calls
 * `begin`.
 */
function open(list: RuntimeContainerConf[]) {
  const room = new ContainerRoom();
  const downloads: ((report: DownloadReport) => void)[] = [];
  const disk = { hasPackage: false };
  const sources = { getNowRuntimeContainerConf: () => list, isPremanent: sourceManager.isPremanent };
  // The download function only keeps its report callback. A signal with a `tid` therefore waits
  // until the test reports an end, unless `hasPackage` says that the files are there.
  const gate = () =>
    new TidResourceDownload({
      queryTidSource: () => ({}) as ZipItem,
      checkSingleFinished: () => disk.hasPackage,
      runLectureSingleDownload: (_tid, report) => void downloads.push(report),
    });
  const setup = new RoomContainerSetup(room.facade, sources, gate);
  const ready = vi.fn();
  // The bus comes before the setup, which adds its listener to it during `_bootstrap`. `ready` is
  // registered anew at each beginning, because `_stop` drops the callbacks that wait.
  const begin = (config = {}) => {
    void PCStageSwitch('ENTER_ROOM');
    LectureUpdateBus._bootstrap(room.window);
    setup.whenPermanentInitDone(ready);
    setup._bootstrap({ config, mainWindow: room.window });
  };
  onTestFinished(() => (LectureUpdateBus._stop(), setup._stop()));
  const updates = () => room.sent('room', 'MainUpdate2RoomRender');
  return { room, setup, ready, begin, downloads, disk, updates };
}

/**
 * Sends a batch of one signal and lets the containers react before the test goes on.
 */
const signal = (sig_no: number, data = {}) => (eventHub.emit('SP_ON_MESSAGE', [{ sig_no, data }]), settle());

// The number is the time until the room is ready: 500 ms of settling, or 15,500 when the page
// first leaves `LOAD` unanswered for 15,000. The status names permanent containers only, so a lone
// quiz gives `{}`.
test.each<[string, () => RuntimeContainerConf[], string, number, object]>([
  ['no course-ware', () => [], '', 500, {}],
  ['no permanent container', () => [quiz()], '', 500, {}],
  ['one that loads', () => [course(), quiz()], '', 500, { 81: true }],
  ['one that never answers', () => [course()], 'LOAD', 15_500, { 81: false }],
  ['one whose files no page may read', () => [course({ resourcePath: '/etc' })], '', 500, { 81: false }],
])('a room with %s becomes ready', async (_, list, silent, after, status) => {
  // The failing callback is registered before `begin` adds `ready`, so it runs first and must not
  // keep `ready` from its turn. One millisecond early, nothing may have happened. The last
  // registration comes after the room is ready and is answered at once, hence two equal calls.
  const { room, setup, ready, begin } = open(list());
  room.silent.add(silent);
  setup.whenPermanentInitDone(() => expect.unreachable('a callback that fails'));
  begin();
  await settle(after - 1);
  expect([ready.mock.calls, getNowStage()]).toEqual([[], 'ENTER_ROOM']);
  await settle(1);
  setup.whenPermanentInitDone(ready);
  expect([ready.mock.calls, getNowStage()]).toEqual([[[status], [status]], 'ENTER_ROOM_READY']);
  expect(await room.views()).not.toContain('shultContainer');
});

// The window stays the same, so the old view is still there when the second lecture begins and has
// to be destroyed by it.
test('the next lecture of a room begins without the interaction of the last one', async () => {
  const { room, setup, begin } = open([quiz()]);
  begin();
  await signal(3);
  expect(await room.views()).toContain('shultContainer');
  await setup._stop();
  begin();
  expect(await room.views()).not.toContain('shultContainer');
});

// The window closes at 499 ms while the settling timer still runs. The timer fires at 500 and must
// find that the room is ending.
test('a room that is switched while its containers settle does not become ready any more', async () => {
  const { room, ready, begin } = open([course()]);
  begin();
  await settle(499);
  void room.window.close();
  await settle(1);
  expect([ready.mock.calls, getNowStage()]).toEqual([[], 'ENTER_ROOM']);
});

test('a permanent container is told of a recorded class, and of its files', async () => {
  commonData.setLessonId(12);
  commonData.setPolicy({ a: 1 });
  commonData.setStuExtData({ path: 'p' });
  // The space in `HD 1` must reach the page as `%20`. Without a copy of the HD files, `noCopyFile`
  // is 1 and `bundleUrl` is filled.
  const container = course({ hdSourceCopy: false, HDSourcePath: '/lecture/1/HD 1/', resourceSplitConfig: true });
  const { room, begin } = open([container]);
  begin({ isPlayBack: 1, isLBP: false });
  await settle();
  const { appVersionCode, appHost } = runtimeConfig;
  expect(room.calls[0].value).toMatchObject({
    ...{ lessonId: 12, policy: '{"a":1}', path: 'p', isPlayback: 1, isLbp: false, isAIClass: 0 },
    ...{ uid: 7, cuid: 7, vc: appVersionCode, plqvc: appVersionCode, host: appHost, isHalfTrue: true },
    ...{ sourceType: 81, resourceSplit: 1, noCopyFile: 1, internalProgramPath: `${container.path}/` },
    resourceUrl: 'https://client.invalid/lecture/1/2/',
    bundleUrl: 'https://client.invalid/lecture/1/HD%201/',
    interactSourcePath: '/lecture/1/2/',
  });
});

// Signal 1 would be an update for this container, yet its only call remains `BOOTSTRAP`. The
// common data of the class arrives as JSON text.
test('the containers of an AI room are told what its page has said, and hear nothing of the router', async () => {
  appState._setRoomState({ lessonId: 33, liveRoomId: 330, classCommonData: { b: 2 } });
  onTestFinished(() => appState._setRoomState({}, true));
  const { room, begin } = open([course()]);
  begin({ isAI: true });
  await signal(1);
  const value = { lessonId: 33, liveRoomId: 330, isAIClass: 1, isLBP: 0, policy: '', classCommonData: '{"b":2}' };
  expect(room.calls).toMatchObject([{ call: 'BOOTSTRAP', value: { ...value, noCopyFile: 0, bundleUrl: '' } }]);
});

test('around a signal the pages get their notices, and only a reset of the course raises the room', async () => {
  // The saved position is rounded to 11 and 20. The course takes z-index 3990, and the quiz,
  // second in the list, 3991.
  localData.set('BVconstSize', { x: 10.6, y: 20.2 });
  const { room, begin, updates } = open([course(), quiz()]);
  const notices: string[] = [];
  onTestFinished(containerMethod.onAction((one) => notices.push(`${one.name} ${one.wantAction} ${one.status}`)));
  const leftPages = vi.spyOn(downloadManager, 'dropOutdated');
  begin();
  await signal(3);
  await signal(4);
  const bounding = { x: 11, y: 20, width: 1, height: 1 };
  expect(await room.window.getTopBrowserView()).toMatchObject({ name: 'shultContainer', zIndex: 3991, bounding });
  await signal(2);
  expect(await room.window.getTopBrowserView()).toMatchObject({ name: 'room' });
  const around = (what: string) => [`${what} 0`, `${what} 1`];
  // Each signal gives a notice with status 0 before it and 1 after it. None of the three is a
  // normal one, so outdated downloads are dropped three times.
  expect(notices).toEqual(['shultContainer 3', 'shultContainer 2', 'courseContainer 2'].flatMap(around));
  expect(leftPages).toHaveBeenCalledTimes(3);

  // The page now leaves its update unanswered, and after 15,000 ms the room page is told of the
  // timeout.
  room.silent.add('UPDATE');
  await signal(1);
  await settle(15_000);
  expect(updates()).toMatchObject([{ event: 'CONTAINER_TIMEOUT', data: { task: 'UPDATE', sourceType: 81 } }]);
});

test('a signal waits for its package, goes on without it, and is repeated when the page’s next try brings it', async () => {
  const { room, begin, downloads, disk } = open([quiz()]);
  begin();
  await signal(3, { tid: 8 });
  expect(room.told()).toEqual([]);
  // A failed download releases the signal, so the page is bootstrapped without its package. The
  // retry opens a second download, and its success resets the page and bootstraps it again.
  downloads[0]({ event: 'downloadError', parameters: {} } as DownloadReport);
  await settle();
  room.ask('room', 'RoomRenderUpdate2Main', { event: 'RETRY_TID_RESOURCE_INTERCEPT', data: { tid: 8 } });
  expect([room.told(), downloads.length]).toEqual([['BOOTSTRAP'], 2]);
  disk.hasPackage = true;
  downloads[1]({ event: 'finish', parameters: {} } as DownloadReport);
  await settle();
  expect(room.told()).toEqual(['RESET', 'BOOTSTRAP']);
});

test('who comes back waits only for the page on show, not for those that the class has left', async () => {
  const { room, begin, downloads } = open([course(), quiz()]);
  begin();
  await settle();
  room.told();
  // Pairs of `sig_no` and `tid`, sent as one batch: two course updates, a quiz that opens with tid
  // 8 and is closed by signal 5, and a last update. Only tid 3 is still on show, so there is one
  // download and one `UPDATE`.
  const missed = [...[1, 2].map((tid) => [1, tid]), [3, 8], [5], [1, 3]];
  eventHub.emit(
    'SP_ON_MESSAGE',
    missed.map(([sig_no, tid]) => ({ sig_no, data: { tid } })),
  );
  await settle();
  expect([room.told(), downloads.length]).toEqual([[], 1]);
  downloads[0]({ event: 'finish', parameters: {} } as DownloadReport);
  await settle();
  expect(room.calls).toMatchObject([{ call: 'UPDATE', value: { signoData: { data: { tid: 3 } } } }]);
});

// Each row names the call that the pages leave unanswered and the steps that bring the room to
// that point.
test.each<[string, string, () => Promise<unknown>]>([
  ['a page loads', 'LOAD', settle],
  ['a page is bootstrapped', 'BOOTSTRAP', settle],
  ['updates wait', 'UPDATE', () => signal(1).then(() => signal(1))],
  ['a page is destroyed', 'DESTROY', () => signal(3).then(() => signal(5))],
  ['a signal waits for its package', '', () => signal(3, { tid: 8 })],
])('nothing is left of a room that ends while %s', async (_, silent, reach) => {
  const { room, setup, ready, begin, downloads, updates } = open([course(), quiz()]);
  room.silent.add(silent);
  begin();
  await reach();
  const before = [await room.views(), updates(), room.calls.length];
  await setup._stop();
  // The downloads report only after the end. Views, updates and calls must stay as they were
  // before it.
  for (const report of downloads) report({ event: 'finish', parameters: {} } as DownloadReport);
  await settle();
  expect([vi.getTimerCount(), room.listeners.size, room.registry.containerList]).toEqual([0, 0, []]);
  // `emit` returns false when nobody listens.
  expect(eventHub.emit('SP_ON_MESSAGE', [])).toBe(false);
  expect([await room.views(), updates(), room.calls.length]).toEqual(before);

  // The next room is ready in its own time, and only for those who wait for it.
  room.silent.clear();
  // A single call proves that the callback of the ended room was dropped and not kept for this
  // one.
  begin();
  await settle(500);
  expect(ready.mock.calls).toEqual([[{ 81: true }]]);
});
