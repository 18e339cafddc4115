/*
 * Checks how a room window ends, passes messages on and reports a failed load. `open` builds each
 * room on a `FakeWindow` with mocked services, creates its window and adds one view, so a test
 * starts with a room in use. The tests then close the room, send messages or load an address, and
 * look at the fake window, the service mocks and the spied monitor. The spies on `v2MonitorManage`
 * are shared by the tests, so the assertions look at the last call only.
 */
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { v2MonitorManage } from '@/common/monitor';
import { studentAppConfig } from '@/config/studentAppConfig';
import { eventHub } from '@/utils/events';
import { FakeWindow, windowsWith } from '@test/support/fakeWindow';
import MainWindow from './MainWindowManager';

// Bootstrap scripts exist only after a build, and no page runs them here.
vi.mock('../pageScripts', () => ({ pageScripts: () => ({}) }));

// Creating a window reads `studentAppConfig`, so it has to be set up before the first test.
beforeAll(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  studentAppConfig._bootstrap();
});

// Only the table of failing services switches to fake timers; without this the tests after it
// would inherit them.
afterEach(() => void vi.useRealTimers());

/**
 * `given` is spread last, so a test can replace one service and keep the mock of the other.
 */
function open(given = {}) {
  const window = new FakeWindow();
  const services = {
    switchStage: vi.fn(async () => {}),
    resetContainers: vi.fn(async () => {}),
    ...given,
  };
  const room = new MainWindow(services, windowsWith(window));
  room.createBrowserWindow();
  room.addBrowserView({ name: 'room' });
  return { room, window, services };
}

const steps = vi.spyOn(v2MonitorManage, 'perfomaceForBWBV');
const lastStep = (): unknown => steps.mock.lastCall?.[0];

test('a room ends once, in its order, with its window out of sight', async () => {
  const { room, window, services } = open();
  const order: string[] = [];
  services.switchStage.mockImplementation(async () => void order.push('stage'));
  services.resetContainers.mockImplementation(
    async () => void order.push(`containers, ${window.views().length} views`),
  );
  // The closing window calls `close` again while the first call still runs.
  window.on('close', () => void room.close(true));
  // Both calls start before the take-down ends and must share it, which is why each service
  // appears once in `order`. The later `close` finds `isClosed` set and returns.
  await Promise.all([room.close(), room.close(true)]);
  await room.close();
  expect(order).toEqual(['stage', 'containers, 0 views']);
  expect(services.switchStage).toHaveBeenCalledWith('EXIT_ROOM', {});
  expect([window.moved, window.isDestroyed(), room.isClosed]).toEqual([{ x: 800, y: 600 }, true, true]);
});

// With `close(true)` the room only marks itself closed, so the fake window stays undestroyed. Its
// size of 0 by 0 must also leave it unmoved.
test('a window that closes by itself is not closed again', async () => {
  const { room, window } = open();
  window.size = [0, 0];
  await room.close(true);
  expect([window.moved, window.isDestroyed(), room.isClosed]).toEqual([undefined, false, true]);
});

/**
 * Throws at the call instead of returning a rejected promise, so the code under test has to cope
 * with both forms of failure.
 */
const fail = () => {
  throw new Error('broken');
};
/**
 * Never settles, so only a time limit can get the room past it.
 */
const never = () => new Promise(() => {});
// A stage that fails still lets the end complete, with 6 as the last step. Containers that fail
// break it off, with -3. The window has to be gone in all four cases.
test.each<[string, object, isDone: boolean]>([
  ['the stage fails', { switchStage: fail }, true],
  ['the stage never changes', { switchStage: never }, true],
  ['the containers fail', { resetContainers: fail }, false],
  ['the containers never answer', { resetContainers: never }, false],
])('the window closes although %s', async (_, services, isDone) => {
  vi.useFakeTimers();
  const { room, window } = open(services);
  const heard = vi.fn();
  room.onMainMessage(heard);
  window.on('close', fail);
  // Not awaited yet: with a service that never answers, the promise settles only after the fake
  // timers have run.
  const closed = room.close();
  await vi.runAllTimersAsync();
  await closed;
  expect([window.isDestroyed(), room.isClosed]).toEqual([true, true]);
  expect(lastStep()).toMatchObject({ hookid: isDone ? 6 : -3 });
});

test('messages for the main process need a listener in the room, and a failing listener does not stop them', () => {
  const { room } = open();
  const [onBus, second] = [vi.fn(), vi.fn()];
  eventHub.on('note', onBus);
  room.send2MainProcess('note', 1);
  expect(onBus).not.toHaveBeenCalled();
  room.onMainMessage(fail);
  room.onMainMessage(second);
  room.send2MainProcess('note', 2, { from: 'room' });
  expect(second).toHaveBeenCalledWith('note', 2, { from: 'room' });
  // Only message 2 is here, because message 1 was sent while the room had no listener. The failing
  // listener came first and stopped neither `second` nor the bus.
  expect(onBus.mock.calls).toEqual([[2, { from: 'room' }]]);
});

test('a page that cannot be loaded is reported, and the room goes on', async () => {
  const { room, window } = open();
  const errors = vi.spyOn(v2MonitorManage, 'containerError');
  window.page.load = () => Promise.reject(new Error('net::ERR_FAILED'));
  // True means only that the load has ended; the failure shows in the monitor's report.
  expect(await room.loadURL('https://www.korvani.test/')).toBe(true);
  expect(errors.mock.lastCall).toEqual([
    expect.objectContaining({ name: 'mainWindow', extcode: expect.stringContaining('loadURL:') as string }),
  ]);
});
