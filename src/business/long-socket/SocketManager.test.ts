/*
 * Drives the manager against a simulated live service with fake time, from room parameters to
 * signals on the event bus. A shared setup fills the global app and class data anew for each test,
 * builds two rooms, and returns a manager whose quality log consists of spies. The tests then
 * bootstrap and start it, let milliseconds pass, and look at the pupils the room sees, the
 * requests made and the timers left over.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { PCStageSwitch } from '@/business/room/stage';
import { appState } from '@/data/appState';
import { commonData } from '@/data/commonData';
import { eventHub } from '@/utils/events';
import { LiveWorld } from '@test/support/liveWorld';
import { setup } from './offered/setup';
import { roomParameters } from './roomParameters';
import { SocketManager } from './SocketManager';

beforeEach(() => {
  // Date is faked too and moves only with the timers, so start and end times can be compared
  // exactly.
  vi.useFakeTimers();
  vi.spyOn(console, 'log').mockImplementation(() => {});
});
afterEach(() => void vi.useRealTimers());

const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
const live = { enableSocketChannel6: true, isLIVE: true };

function setUp() {
  const world = new LiveWorld();
  const [room, aiRoom] = [world.live.room(70), world.live.room(80)];
  appState._bootstrap();
  appState._setUserState({ uid: 5 });
  appState._setRoomState({ lessonId: 7, liveRoomId: '80', streamRoomId: 'ai', lcsConfig: [aiRoom.config(5)] });
  // The lookup must skip the null entry, pass over the other room's record, and match the text
  // '70' with the number 70 set below.
  commonData.setInitData({ lcsConfig: [null, aiRoom.config(5), { ...room.config(5), liveRoomId: '70' }] });
  commonData.setLiveRoomId(70);
  commonData.setStreamConf({ streamId: 'media' });
  commonData.setLowDevice(false);
  commonData.setQualityCheck('0');
  const quality = {
    init: vi.fn(),
    updateLCSStatus: vi.fn(),
    handleSignal: vi.fn(),
    markConnect: vi.fn<(mark: Record<string, unknown>) => void>(),
    markExitROOM: vi.fn(),
  };
  const manager = new SocketManager(world, quality);
  onTestFinished(() => manager._stop());
  return { world, room, aiRoom, quality, manager };
}

// Only the listed parameters are compared. User 5 in room 70 gives the ending 570. A low device
// turns the pong check off for the live room, but not for the AI room.
test.each([
  [live, { connectID: 'liveMsgWin_tovrel_570', streamId: 'media', needSave2Reg: true, enablePongCheck: false }],
  [{ isLIVE: false }, { scsConfig: { lcsChannelId: 'notes-70' }, needSave2Reg: false }],
  [
    { ...live, isAI: true },
    { scsConfig: { lcsChannelId: 'notes-80' }, streamId: 'ai', needSave2Reg: false, enablePongCheck: true },
  ],
])('the parameters of the room %o on a low device', (config, parameters) => {
  setUp();
  commonData.setLowDevice(true);
  expect(roomParameters(config)).toMatchObject({ regCacheID: 'liveMsgWin_tovrel_5', lessonId: 7, ...parameters });
});

test('signals go to the bus without repeats, and the quality log hears of everything', async () => {
  const { manager, room, quality } = setUp();
  manager._bootstrap(live);
  const got: unknown[] = [];
  onTestFinished(eventHub.on('LCS_ON_MESSAGE', (records: unknown[]) => got.push(...records)));
  const st = Date.now();
  manager._start();
  await pass(10);
  // From here on each frame arrives twice. The quality log is called before the filter and counts
  // 2, while the bus gets 1 record.
  room.faults.frame = () => 'repeat';
  const signal = room.push({ sig_no: 1 });
  room.cut();
  await pass(10);
  expect(got).toEqual([signal]);
  expect(quality.handleSignal).toHaveBeenCalledTimes(2);
  expect(quality.markConnect.mock.calls).toEqual([[{ action: 100, st, et: st + 2 }], [{ action: 101 }]]);
  expect(quality.updateLCSStatus).toHaveBeenLastCalledWith(false);
});

test('an AI room asks for no state', async () => {
  const { manager, aiRoom, world } = setUp();
  manager._bootstrap({ ...live, isAI: true });
  manager._start();
  await pass(10);
  // For an AI room `_start` connects but skips the recovery, so the pupil is present although
  // nothing was posted.
  expect([aiRoom.pupils, world.posts]).toEqual([[5], []]);
});

test('events of other modules can prepare, connect and close the connection', async () => {
  const { manager, room } = setUp();
  setup(manager);
  const closed = vi.fn();
  onTestFinished(eventHub.on('LCS_HAS_CLOSED', closed));
  eventHub.emit('LCS_INIT', live);
  await PCStageSwitch('ENTER_ROOM_READY');
  await pass(990);
  // The connection must come between 990 and 1010 ms after the stage change.
  expect(room.pupils).toEqual([]);
  await pass(20);
  expect(room.pupils).toEqual([5]);
  await PCStageSwitch('EXIT_ROOM');
  await pass(10);
  expect([room.pupils, closed.mock.calls.length, vi.getTimerCount()]).toEqual([[], 1, 0]);
});

test.each([
  ['a review', () => commonData.setQualityCheck('1')],
  ['a room without an entry', () => commonData.setLiveRoomId(71)],
  ['an entry without a record', () => commonData.setInitData({ lcsConfig: [{ liveRoomId: 70, longConnSign: {} }] })],
])('%s has no connection', (_, change) => {
  const { manager } = setUp();
  // Must follow the setup, which writes the same fields. In the last two cases the client's
  // constructor throws, `prepare` catches that, and `_start` finds no client.
  change();
  manager._bootstrap(live);
  manager._start();
  expect(vi.getTimerCount()).toBe(0);
});

test.each([
  { calls: ['_start'], pupils: [5] },
  { calls: [], pupils: [] },
  { calls: ['_start', '_stop'], pupils: [] },
] as const)(
  'a second bootstrap replaces the client after a pause, in which $calls count',
  async ({ calls, pupils }) => {
    const { manager, room } = setUp();
    manager._bootstrap(live);
    manager._start();
    await pass(10);
    manager._bootstrap(live);
    // The old client is already gone, so `_start` only sets a flag that the end of the pause
    // reads. Without it the new client is prepared but stays unconnected, and `_stop` cancels the
    // pause itself.
    for (const call of calls) manager[call]();
    await pass(990);
    expect(room.pupils).toEqual([]);
    // This passes the end of the pause: 990 + 100 is more than 1000.
    await pass(100);
    expect(room.pupils).toEqual(pupils);
    manager._stop();
    expect(vi.getTimerCount()).toBe(0);
  },
);
