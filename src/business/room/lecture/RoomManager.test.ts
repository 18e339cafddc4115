/*
 * Drives `RoomManager` through the beginning, reload, failure and end of a lecture, with the real
 * lectures, containers and bus behind it; only the connection is stubbed. `openRoom` builds a room
 * on a fake window and returns calls bound to it, with a reader for what its page has been sent.
 * The lectures, the stage and `EV2AppInit.firstLoaded` are shared by the whole process, so each
 * test has to close its lecture before the next one begins. Time is faked from `openRoom` on, and
 * container news arrives only when a test advances the clock.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { socketManager } from '@/business/long-socket/SocketManager';
import MainWindow from '@/common/application/windows/room/MainWindowManager';
import { RoomType } from '@/config/businessConfig';
import { studentAppConfig } from '@/config/studentAppConfig';
import { appState } from '@/data/appState';
import globalEventHub from '@/lifecycle/AppEvent';
import { eventHub } from '@/utils/events';
import { type FakePage, FakeWindow, windowsWith } from '@test/support/fakeWindow';
import { EV2AppInit } from '../baseRoomController/EV2AppInit';
import { roomContainerManager } from '../roomContainerSetup/RoomContainerSetup';
import { onPCStageChange, PCStageSwitch } from '../stage';
import { translateConfig } from './MixRoomLecture';
import { RoomManager } from './RoomManager';

// Bootstrap scripts are there once they are built, and no page runs them here.
vi.mock('@/common/application/windows/pageScripts', () => ({ pageScripts: () => ({}) }));

const manager = new RoomManager();
// The connection has tests of its own, and a clock of its own.
const [prepare, connect, disconnect] = (['_bootstrap', '_start', '_stop'] as const).map((name) =>
  vi.spyOn(socketManager, name).mockImplementation(() => {}),
);
const enter = vi.spyOn(EV2AppInit, 'enter', 'get');

beforeAll(() => {
  for (const level of ['log', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {});
  studentAppConfig._bootstrap();
});
beforeEach(() => {
  // This forgets the recorded calls but keeps the stubs, so call counts start at 0 in each test
  // while the connection stays replaced.
  vi.clearAllMocks();
  appState._bootstrap();
});
afterEach(() => {
  // Without the close `firstLoaded` could stay true, and the next bootstrap would count as a
  // reload. It runs before the real clock returns, so that pending timers are cleared on the clock
  // that made them.
  manager._lectureClose();
  vi.useRealTimers();
});

function openRoom(roomType: RoomType = RoomType.MIX_ROOM_LIVE) {
  const room = new MainWindow(
    { switchStage: PCStageSwitch, resetContainers: async () => {} },
    windowsWith(new FakeWindow()),
  );
  room.createBrowserWindow();
  room.addBrowserView({ name: 'room' });
  // The bootstrap compares its window with this one by identity, so both must be the same object.
  vi.spyOn(EV2AppInit, 'mainManager', 'get').mockReturnValue(room);
  enter.mockReturnValue('https://school.test/room');
  appState._setRoomState({ roomType });
  vi.useFakeTimers();
  const page = room.browserViewManager!.getBrowserViewWebContent({ name: 'room' }) as unknown as FakePage;
  const options = { courseConfig: { signo_lcs_channel: { type: 1 } } };
  return {
    room,
    // Each sent entry is a pair of channel and message, and only the message is kept.
    updates: () => page.sent.map(([, update]) => update),
    bootstrap: () => manager._lectureBootstrap(options, room),
    start: () => manager._lectureStart({}, room),
  };
}

// In the third row `container_conf` 0 makes a replay, which turns off `isLIVE` and `isLBP`
// although their own switches are 0. In the last row the string '1' does not count as 1.
test.each([
  [{ signo_lcs_channel: 1, teacher_streamconf: 0, container_conf: 1 }, ['enableSocketChannel6', 'isLIVE']],
  [{ signo_local_source: 1, has_lesson_status: 0, container_conf: 1 }, ['enableLocalSignalPlayer', 'isLBP']],
  [{ has_lesson_status: 0, teacher_streamconf: 0, container_conf: 0 }, ['isREPLAY', 'isPlayBack']],
  [{ signo_lcs_channel: '1' }, []],
])('the switches %j turn on %j', (types, on) => {
  const courseConfig = Object.fromEntries(Object.entries<unknown>(types).map(([name, type]) => [name, { type }]));
  const config = translateConfig({ courseConfig });
  // The names come in the order in which `translateConfig` writes them, with the page's options
  // last.
  expect(Object.keys(config).filter((name) => config[name])).toEqual([...on, 'courseConfig']);
  expect(translateConfig({ courseConfig, isLIVE: 'as the page says' }).isLIVE).toBe('as the page says');
});

test('a lecture begins once, and its page hears of the containers before the connection opens', async () => {
  const { bootstrap, start, updates } = openRoom();
  const entered = vi.fn();
  globalEventHub.on('APP_CLASS_ENTERED', entered);
  // This start throws before it emits APP_CLASS_ENTERED, so the 2 counted below come from the two
  // later starts.
  expect(start).toThrow('before LectureBootstrap');
  let heardBefore: unknown;
  connect.mockImplementationOnce(() => void (heardBefore = updates()));
  // The second bootstrap takes the restart path. It has no container news to repeat yet, so the
  // page still hears only once.
  for (const step of [bootstrap, bootstrap, start, start]) step();
  await vi.advanceTimersByTimeAsync(500);
  expect(heardBefore).toEqual([{ event: 'INIT_CONTAINER_SETUP', data: { status: 0, data: {} } }]);
  expect([prepare, connect, entered].map(({ mock }) => mock.calls.length)).toEqual([1, 1, 2]);
});

test.each([RoomType.MIX_ROOM_LIVE, RoomType.AI])('a page that is loaded anew hears of them again: %s', async (kind) => {
  const { bootstrap, start, updates } = openRoom(kind);
  const told = { event: 'INIT_CONTAINER_SETUP', data: { status: 0, data: {} } };
  // The second round has no close before it, which is how a reload looks to the manager. The 1000
  // ms cover the 500 ms that a reloaded page is given.
  for (const times of [1, 2]) {
    bootstrap();
    start();
    await vi.advanceTimersByTimeAsync(1000);
    expect(updates()).toEqual(Array(times).fill(told));
  }
});

test.each([RoomType.MIX_ROOM_LIVE, RoomType.AI])('a lecture that its page has closed begins anew: %s', async (kind) => {
  const { bootstrap, start, updates } = openRoom(kind);
  const stages: string[] = [];
  for (const times of [1, 2]) {
    // In the second round the close has emptied the room's state, so the kind of room comes from
    // `latest`.
    bootstrap();
    // The close removes stage listeners, so each round adds its own. If the first one stayed, the
    // second round would end with 3 entries instead of 2.
    onPCStageChange((stage) => stages.push(stage));
    start();
    await vi.advanceTimersByTimeAsync(1000);
    expect([connect.mock.calls.length, updates().length, stages.length]).toEqual([times, times, times]);
    manager._lectureClose();
  }
  expect(stages).toEqual(['ENTER_ROOM_READY', 'ENTER_ROOM_READY']);
});

test('the page is told which container has failed', () => {
  const { bootstrap, updates } = openRoom();
  const results = { 81: true, 85: false };
  // The callback runs inside the bootstrap, after the bus has got its window; any earlier, the
  // message would be dropped. One false result, here 85, is enough for status 1, and the page
  // still gets all results.
  vi.spyOn(roomContainerManager, 'whenPermanentInitDone').mockImplementationOnce((callback) => callback(results));
  bootstrap();
  expect(updates()).toEqual([{ event: 'INIT_CONTAINER_SETUP', data: { status: 1, data: results } }]);
});

/**
 * The first calls the manager directly; the other two reach it through the listeners that the
 * bootstrap has set.
 */
const ends = {
  'its page': () => manager._lectureClose(),
  'the class exit': () => globalEventHub.emit('APP_BEFORE_CLASS_EXIT'),
  'a destroyed window': () => EV2AppInit.eventHub.emit('reset'),
};
/**
 * Two kinds, three states and three ends make 18 cases.
 */
const cases = [RoomType.MIX_ROOM_LIVE, RoomType.AI].flatMap((roomType) =>
  ['bootstrapped', 'started', 'ready'].flatMap((state) =>
    (Object.keys(ends) as (keyof typeof ends)[]).map((end) => ({ roomType, state, end })),
  ),
);

test.each(cases)('kind $roomType, $state, ended by $end: nothing is left', async ({ roomType, state, end }) => {
  const { room, bootstrap, start } = openRoom(roomType);
  // Every case starts from the same stage, whatever the one before has reached.
  await PCStageSwitch('INIT');
  bootstrap();
  if (state !== 'bootstrapped') start();
  if (state === 'ready') await vi.advanceTimersByTimeAsync(1000);
  ends[end]();
  expect([disconnect.mock.calls.length, EV2AppInit.firstLoaded, appState._getRoomState()]).toEqual([1, false, {}]);

  // The room passes events on to the bus only while it has a listener.
  const passedOn = vi.fn();
  const stop = eventHub.on('probe', passedOn);
  // Once there have been containers, requests to close them are answered until the window goes.
  if (state === 'bootstrapped') room.send2MainProcess('probe', {});
  stop();
  // Each `emit` tells whether anybody was listening, so three times false means that no listener
  // has outlived the lecture.
  const listened = [
    eventHub.emit('LCS_ON_MESSAGE', []),
    eventHub.emit('SP_ON_MESSAGE', []),
    EV2AppInit.eventHub.emit('reset'),
  ];
  expect([vi.getTimerCount(), passedOn.mock.calls, listened]).toEqual([0, [], [false, false, false]]);
});

test('a switch keeps the state of the room until the next lecture, which begins with its own', () => {
  const { room } = openRoom(RoomType.AI);
  manager._lectureBootstrap({ classCommonData: 'of the first class' }, room);
  // With `isSwitch` the close resets only this flag and leaves the rest of the state alone.
  appState._setRoomState({ isSwitch: true });
  ends['the class exit']();
  expect(appState._getRoomState()).toMatchObject({ roomType: RoomType.AI, classCommonData: 'of the first class' });
  openRoom().bootstrap();
  // The bootstrap replaces the state instead of merging, so `classCommonData` and `isSwitch` are
  // gone. The keys are compared because `toEqual` would overlook those whose value is undefined.
  expect(Object.keys(appState._getRoomState())).toEqual(['roomType', 'lessonId', 'courseId']);
  ends['the class exit']();
  expect(appState._getRoomState()).toEqual({});
});

test('the page of a room that closes begins nothing', () => {
  const { bootstrap } = openRoom();
  enter.mockReturnValue('');
  // The refusal comes before the manager changes any state, so there is no lecture to undo.
  expect(bootstrap).toThrow('the room is closed');
  expect(prepare).not.toHaveBeenCalled();
});
