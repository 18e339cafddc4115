/*
 * Drives the room controller against fake windows to check that rooms follow one another and that
 * a closing room does not cancel its follower. The module that makes real windows is mocked, so
 * the tests decide what opening a room yields. The list of fake windows shows how many rooms have
 * opened and which of them are gone.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import MainWindow from '@/common/application/windows/room/MainWindowManager';
import { studentAppConfig } from '@/config/studentAppConfig';
import { FakeWindow, windowsWith } from '@test/support/fakeWindow';
import { courseRules } from './courseRules';
import { RoomController } from './EV2AppInit';
import { errorBox, getNewMainWindow } from './roomWindow';

vi.mock('./roomWindow');
// Bootstrap scripts are there once they are built, and no page runs them here.
vi.mock('@/common/application/windows/pageScripts', () => ({ pageScripts: () => ({}) }));

beforeAll(() => {
  for (const level of ['log', 'info', 'debug'] as const) vi.spyOn(console, level).mockImplementation(() => {});
  studentAppConfig._bootstrap();
});

function withRooms() {
  const controller = new RoomController();
  const windows: FakeWindow[] = [];
  vi.spyOn(courseRules, 'fetch').mockResolvedValue(true);
  vi.mocked(getNewMainWindow).mockImplementation(() => {
    const window = new FakeWindow();
    windows.push(window);
    // The views have just been destroyed; one of them leaves the class as it goes.
    const resetContainers = async (): Promise<void> => controller.leave(manager);
    const manager: MainWindow = new MainWindow({ switchStage: async () => {}, resetContainers }, windowsWith(window));
    manager.createBrowserWindow();
    return manager;
  });
  return { controller, windows };
}

test('a room that is closed with `reload` is there again, in a new window', async () => {
  const { controller, windows } = withRooms();
  await controller.GoClassRoom({ enter: 'https://school.test/first' });
  // With `reload`, this waits for the end of the room and then for `reloadRoom`, which takes the
  // address from the last request. Both windows are in the list once it resolves.
  await controller.doClose(controller.mainWindow, false, true);
  expect(windows.map((window) => window.isDestroyed())).toEqual([true, false]);
  expect(controller.enter).toBe('https://school.test/first');
});

test('the next room waits until the pages of the last one are done, and their exit does not cancel it', async () => {
  const { controller, windows } = withRooms();
  await controller.GoClassRoom({ enter: 'https://school.test/first' });
  let end!: () => void;
  const closed = new Promise<void>((done) => (end = done));
  windows[0].whenClosed = () => closed;

  // The old room is marked as replaced before its manager closes, so `leave` returns at once.
  // Otherwise it would drop the waiting request, and `switched` would give false.
  const switched = controller.switchRoom({ enter: 'https://school.test/second', switchRoom: true });
  await expect.poll(() => windows[0].isDestroyed()).toBe(true);
  // The controller still waits for `whenClosed` here. The pause gives a room that opens too early
  // time to show up in the list.
  await new Promise((done) => setTimeout(done, 20));
  expect(windows).toHaveLength(1);
  end();
  expect(await switched).toBe(true);
  expect(controller.enter).toBe('https://school.test/second');
});

test('a room that still waits for its rules is on its way: no other kind of room opens beside it', async () => {
  const { controller, windows } = withRooms();
  let answer!: (areInForce: boolean) => void;
  vi.spyOn(courseRules, 'fetch').mockReturnValueOnce(new Promise((done) => (answer = done)));
  const opened = controller.GoClassRoom({ enter: 'https://school.test/first' }, { reload: true });
  await new Promise(setImmediate);
  // The request is no longer in `next`, but `opening` holds it until the room is there.
  expect([windows.length, controller.isClassSwitching]).toEqual([0, true]);
  answer(true);
  await opened;
  expect([windows.length, controller.isClassSwitching]).toEqual([1, false]);
});

test('a room is loaded anew three times, as the kind that it was', async () => {
  const controller = new RoomController();
  vi.spyOn(courseRules, 'fetch').mockResolvedValue(true);
  // After the reset the mock returns no manager, so no room opens. The tries count all the same:
  // 1, 2 and 3 are within the limit, and the fourth shows the error box.
  const opened = vi.mocked(getNewMainWindow).mockReset();
  await controller.GoClassRoom({ enter: 'https://school.test/first' }, { sanLive: true });
  for (let time = 0; time < 4; time++) await controller.reloadRoom();
  expect(opened.mock.calls).toEqual([false, true, true, true].map((reload) => ['sanLive', reload]));
  expect(errorBox.broken).toHaveBeenCalledOnce();
});
