/*
 * Sends signals through the real managers and a real room to fake pages, and compares the ids that
 * each page has got. Pages register by messages to the room, batches come in on the event hub or
 * directly at the older manager, and the answers are read from what was sent to the fake page.
 * Signals of channel 6 also depend on the stage, on the clock that a page reports and on fake
 * timers, so tests move these by hand.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeAll, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { PCStageSwitch } from '@/business/room/stage';
import MainWindow from '@/common/application/windows/room/MainWindowManager';
import { studentAppConfig } from '@/config/studentAppConfig';
import { host } from '@/shell';
import { eventHub } from '@/utils/events';
import { type FakePage, FakeWindow, windowsWith } from '@test/support/fakeWindow';
import { LegacySignalManager } from './LegacySignalManager';
import { SignalPlayerManager } from './SignalPlayerManager';
import { SignalFilter } from './common/SignalFilter';
import { LocalSignalPlayer } from './localSignalPlayer/LocalSignalPlayer';
import { SIGNAL_FILE } from './localSignalPlayer/SignalStore';
import type { RouterConfig } from './types';
import type { SignalRecord } from './types';

// The scripts for pages exist only after a build, and no page runs them here.
vi.mock('@/common/application/windows/pageScripts', () => ({ pageScripts: () => ({}) }));

beforeAll(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  studentAppConfig._bootstrap();
});
// The stage is shared by all tests, and a switch to the stage in force is not announced. Without
// this reset, a test that follows one in a ready room could switch to ENTER_ROOM_READY and nobody
// would hear of it.
beforeEach(() => PCStageSwitch('INIT'));
afterEach(() => void vi.useRealTimers());

function openRoom() {
  const window = new FakeWindow();
  const room = new MainWindow({ switchStage: PCStageSwitch, resetContainers: async () => {} }, windowsWith(window));
  room.createBrowserWindow();
  const pageOf = (page: FakePage, containerType: string) => {
    // Each message carries the id of the page that says it as `sourceID`, apart from any
    // `containerID` in the data. So a test can let one page speak about another.
    const say = (event: string, data?: unknown) =>
      room.send2MainProcess(event, data, { sourceID: page.id, sourceContainer: containerType });
    const heard = (event: string) => page.sent.filter(([name]) => name === event).map(([, data]) => data);
    return {
      page,
      say,
      heard,
      register: (cbKey: unknown, event = 'registerEvent') => say(event, { cbKey, containerID: page.id, containerType }),
      /** The ids of the signals that the page has got. */
      got: () => (heard('signalCallEvent') as { data: SignalRecord }[]).map(({ data }) => data.sig_id ?? data.msg_id),
    };
  };
  const view = (name: string) => {
    room.addBrowserView({ name });
    return pageOf(room.browserViewManager!.getBrowserViewWebContent({ name }) as unknown as FakePage, 'browserView');
  };
  return { room, own: pageOf(window.page, 'browserWindow'), one: view('one'), other: view('other') };
}

function openClass(config: RouterConfig = {}) {
  const pages = openRoom();
  // The timers must be faked before the router starts, or its players could get real ones, which
  // the tests can neither advance nor count.
  vi.useFakeTimers();
  const router = new SignalPlayerManager(new SignalFilter());
  router._bootstrap({ lessonId: 7, liveRoomId: 70, enableSocketChannel6: true, ...config }, pages.room);
  onTestFinished(() => router._stop());
  return { ...pages, router };
}

/**
 * The lesson is the one that `openClass` opens, so a test has to override `to_lessonid` to make a
 * signal for somebody else.
 */
const normal = (msg_id: string, sig_no: number | string = 5) => ({ msg_id, sig_no, to_lessonid: 7 });
const note = (sig_id: number, time_produce: number, more = {}) => ({ sig_id, sig_no: 5, time_produce, ...more });
/**
 * Hands back the answer of `emit`, which the test about leaving uses to see whether anybody still
 * listens.
 */
const push = (channel: string, signals: unknown[], from?: string) =>
  eventHub.emit('LCS_ON_MESSAGE', signals, { channel, from });

describe('pages', () => {
  test('get the signals of their lesson for which they have registered, once', () => {
    const { own, one, other } = openClass();
    own.register(5);
    one.register(5);
    other.register('6');
    one.register(6);
    other.register('8');
    // A page cannot end the registration of another: `one` still gets 'a' below.
    other.say('unregisterEvent', { cbKey: 5, containerID: one.page.id, containerType: 'browserView' });
    push('NORMAL', [
      normal('a', '5'),
      null,
      { ...normal('odd'), sig_no: { toString: 1 } },
      normal('b', 6),
      normal('a'),
      normal('c', 8),
      { ...normal('d'), to_lessonid: 8 },
    ]);
    one.register(5, 'unregisterEvent');
    push('NORMAL', [normal('e')]);
    // `other` gets neither 'b' nor 'c', because it registered for the texts '6' and '8' and not
    // for numbers. The entries `null` and 'odd', whose number cannot even be converted, must not
    // keep the rest of the batch from going out. The second 'a' is a repetition, and 'd' belongs
    // to lesson 8.
    expect([own.got(), one.got(), other.got()]).toEqual([['a', 'e'], ['a', 'b'], []]);
    // The first 'a' came with the text '5', but the page gets the number.
    expect(own.heard('signalCallEvent')[0]).toEqual({ cbKey: 5, data: normal('a') });
  });

  test('get no signals through registrations of a closed view or of their own earlier document', () => {
    const { room, one, other } = openClass();
    one.register(5);
    other.register(5);
    room.browserViewManager!.destroyBrowserView({ name: 'one' });
    other.page.emit('new-document');
    // The new document ended the earlier registration, so this one is needed to get anything, and
    // 'a' still arrives only once.
    other.register(5);
    push('NORMAL', [normal('a')]);
    expect([one.got(), other.got()]).toEqual([[], ['a']]);
  });
});

test('pages that have registered get the signals of the next lecture in their room too, once each', () => {
  const { room, router, own, one, other } = openClass();
  for (const page of [own, one, other]) page.register(5);
  router._stop();
  // The page changes its document while no router runs, and its registration must be forgotten
  // even then. The other two keep theirs over the stop, and registering again does not double the
  // delivery to `one`.
  other.page.emit('new-document');
  router._bootstrap({ lessonId: 7, liveRoomId: 70 }, room);
  one.register(5);
  push('NORMAL', [normal('a')]);
  expect([own.got(), one.got(), other.got()]).toEqual([['a'], ['a'], []]);
});

describe('channel 6', () => {
  async function openNotes() {
    const { one, ...rest } = openClass();
    one.register(5);
    await PCStageSwitch('ENTER_ROOM_READY');
    let reports = 0;
    // Without a given `createTime`, each report is newer than the last and is accepted. Tests
    // about old or disordered reports pass their own.
    const clock = (timeStamp: unknown, createTime = ++reports) =>
      one.say('syncMediaTimeStamp', { timeStamp, createTime });
    // 200 ms is the interval of the player, so this runs exactly one step and then lists all that
    // the page has got so far.
    const step = () => (vi.advanceTimersByTime(200), one.got());
    return { ...rest, one, clock, step };
  }

  test('goes out half a second before the media reaches it, and at once when it is late', async () => {
    const { one, clock, step } = await openNotes();
    push('NOTE', [note(1, 10_400), note(2, 10_600), note(3, 20_000), note(4, 20_400)]);
    expect(step()).toEqual([]);
    clock(10_000);
    // A step takes what lies before 10000 + 500, so 10400 goes out and 10600 stays.
    expect(step()).toEqual([1]);
    // 9000 lies behind the clock and goes out within the push. 9001 is late too, but is dropped
    // for its empty data. The copy of signal 1 is not late, as 10400 is still ahead of 10000: it
    // is held, and the next step leaves it out because its time and sender have gone out before.
    push('NOTE', [note(5, 9000), note(6, 9001, { data: '' }), note(1, 10_400)]);
    expect([one.got(), step()]).toEqual([
      [1, 5],
      [1, 5],
    ]);
    clock(20_000);
    expect(step()).toEqual([1, 5, 2, 3, 4]);
    expect(one.heard('signalCallEvent')[0]).toMatchObject({ data: { smt: 3, packId: 1 } });
  });

  test('a late signal does not overtake held ones that the clock has passed since the last step', async () => {
    const { one, clock } = await openNotes();
    push('NOTE', [note(1, 10_000)]);
    clock(12_000);
    // No step has run since the clock moved. The late signal therefore makes the player release
    // 10000 first and then 11000.
    push('NOTE', [note(2, 11_000)]);
    expect(one.got()).toEqual([1, 2]);
  });

  test('keeps the later of two held signals with the same time, and ignores older clock reports', async () => {
    const { clock, step } = await openNotes();
    push('NOTE', [note(1, 10_000), note(2, 10_000)]);
    clock(5000, 100);
    clock(10_000, 99);
    // A report without a time is refused before its `createTime` is noted. Otherwise 101 would
    // make the report of 100 below look old, and signal 2 would stay held.
    clock(undefined, 101);
    expect(step()).toEqual([]);
    clock(10_000, 100);
    expect(step()).toEqual([2]);
  });

  test('goes on when somebody sets the clock back', async () => {
    const { clock, step } = await openNotes();
    const hour = 3_600_000;
    clock(10_000, 2 * hour);
    push('NOTE', [note(1, 11_000), note(2, 12_000)]);
    // This report seems an hour older than the last. That is more than the 5000 ms up to which a
    // report counts as late, so it is taken as new. The next one is compared with `hour` and is
    // simply newer.
    clock(11_000, hour);
    expect(step()).toEqual([1]);
    clock(12_000, hour + 1000);
    expect(step()).toEqual([1, 2]);
  });

  test('follows the updates of a page too', async () => {
    const { one } = await openNotes();
    push('NOTE', [note(1, 1000), note(2, 2000), note(3, 3000)]);
    one.say('SignalPlayerSeek', 2000);
    one.say('SignalPlayerUpdate', 3000);
    // The update hands out the span from 2000 up to but not including 3000. The seek has skipped
    // signal 1, and signal 3 waits for a later update. No timer has been advanced here, so none of
    // this comes from a step.
    expect(one.got()).toEqual([2]);
  });

  test('waits for the room to be ready, while the recovered state does not wait at all', async () => {
    const { one } = openClass();
    one.register(5);
    push('NOTE', [note(2, 100)]);
    // The recovered signal goes out at once, though its time is far ahead, and its copy in the
    // same batch is left out.
    push('NOTE', [note(1, 99_000, { msg_id: 'a' }), note(1, 99_000, { msg_id: 'a' })], 'recovery');
    expect(one.got()).toEqual([1]);
    await PCStageSwitch('ENTER_ROOM_READY');
    // The player takes a first step as soon as it starts, so no timer has to be advanced. 100 lies
    // within the 500 ms of look-ahead from position 0.
    expect(one.got()).toEqual([1, 2]);
  });
});

test('a recorded lesson plays its file by the position of the page, without the black-listed signals', () => {
  const path = host.app.settings.dataDir!;
  const lines = [0, 1000, 1500, 5000].map(
    (time) => `${time} ${JSON.stringify(normal(`at ${time}`, time === 1500 ? 6 : 5))}`,
  );
  // The file must exist before the class opens with this folder as its source.
  writeFileSync(join(path, SIGNAL_FILE), lines.join('\n'));
  const courseConfig = { signo_filter_blacklist: { 6: {} } };
  const { own, one } = openClass({ enableLocalSignalPlayer: true, sourceConfig: { 10: { path } }, courseConfig });
  one.register(5);
  // Registered for 6 as well, so that only the black list can be the reason why the signal at 1500
  // never arrives.
  one.register(6);
  const after = (event: string, time: unknown) => (
    one.page.sent.splice(0),
    one.say(`SignalPlayer${event}`, time),
    one.got()
  );
  // Each update plays from the last position up to but not including the new one: 1000 gives only
  // 'at 0'. A position that is no number changes nothing, so the next update still begins at 1000.
  expect([after('Update', 1000), after('Update', {}), after('Update', 2000)]).toEqual([['at 0'], [], ['at 1000']]);
  // Going back plays nothing by itself, but the signals after the new position are played again.
  expect([after('Update', 500), after('Update', 2000)]).toEqual([[], ['at 1000']]);
  // The seek lands just behind the signal at 5000, which is therefore skipped.
  expect([after('Seek', 5001), after('Update', 6000)]).toEqual([[], []]);

  own.say('SignalPlayerGetData');
  expect(own.heard('SignalPlayerReturnData')).toMatchObject([
    [{ startTime: 0 }, { startTime: 1000 }, { startTime: 5000 }],
  ]);
  expect(one.heard('SignalPlayerReturnData')).toEqual([]);
});

test('a signal file plays in its own time to its last signal', () => {
  const path = join(host.app.settings.dataDir!, SIGNAL_FILE);
  writeFileSync(path, [0, 250, 300].map((time) => `${time} {"sig_no":5,"sig_id":${time}}`).join('\n'));
  vi.useFakeTimers();
  const player = new LocalSignalPlayer(openRoom().room);
  player.init(path);
  const got: unknown[] = [];
  player.subscribe((signals) => got.push(...signals.map(({ sig_id, smt }) => [sig_id, smt])));
  player.play();
  vi.advanceTimersByTime(200);
  expect(got).toEqual([[0, 3]]);
  vi.advanceTimersByTime(200);
  // The second 200 ms cover both remaining signals. After the last one the player ends its timer
  // by itself, without a call to stop it.
  expect([got.slice(1), vi.getTimerCount()]).toEqual([
    [
      [250, 3],
      [300, 3],
    ],
    0,
  ]);
});

test.each(['INIT', 'ENTER_ROOM_READY'])('leaving at the stage %s leaves no timer and no listener', async (stage) => {
  const { room, one } = openClass({ enableLocalSignalPlayer: true, sourceConfig: { 10: { path: 'missing' } } });
  // With INIT this switch changes nothing, so that case leaves a room that was never ready. The
  // other case leaves with the player of channel 6 running and a signal held.
  await PCStageSwitch(stage);
  push('NOTE', [note(1, 10_000)]);
  await PCStageSwitch('EXIT_ROOM');
  // Once the room has been left, a later ready stage must not start the players again.
  await PCStageSwitch('ENTER_ROOM_READY');
  expect([vi.getTimerCount(), push('NORMAL', []), eventHub.emit('SP_ON_MESSAGE', [])]).toEqual([0, false, false]);
  // The room passes events on to the bus only while it has a listener, so this shows that none is left.
  const passedOn = vi.fn();
  onTestFinished(eventHub.on('probe', passedOn));
  room.send2MainProcess('probe', {});
  expect([passedOn.mock.calls, one.page.sent]).toEqual([[], []]);
});

test.each([
  [7, ['lesson', 'room']],
  ['7', ['room']],
])('an older page that names its lesson as %j gets %j', (lessonID, expected) => {
  const { room, own } = openRoom();
  const manager = new LegacySignalManager(new SignalFilter());
  manager.start({ lessonID }, room);
  own.register(5);
  // The second start must keep the registration made before it, as the page does not repeat it.
  manager.start({ lessonID }, room);
  const signals = [normal('lesson'), { ...normal('room'), isnm: true, to_roomids: [0] }];
  // Both signals come twice in one batch and count once. The one with `to_roomids` also reaches a
  // page whose lesson is the text '7', while the one that names only the lesson needs the number.
  manager.onLCSMessage([...signals, ...signals], { channel: 'NORMAL' });
  manager.onLCSMessage([note(1, 1)], { channel: 'NOTE' });
  manager.stop();
  manager.onLCSMessage([normal('late')], { channel: 'NORMAL' });
  expect(own.got()).toEqual(expected);
  // The next class may use the same message ids again.
  manager.start({ lessonID }, room);
  own.register(5);
  manager.onLCSMessage(signals, { channel: 'NORMAL' });
  expect(own.got()).toEqual([...expected, ...expected]);
});
