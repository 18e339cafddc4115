/*
 * Checks the view manager against a fake window, through its public methods. Before each test a
 * new window and manager are made, and `add` creates views in them with as few options as the case
 * needs. The tests cover finding, naming, stacking and ending views, the addresses of nested ones,
 * the order of the monitoring steps, and overlays that fail. Page events are emitted by hand on
 * the fake pages, and the time limits run on a fake clock.
 */
import type { ViewInfo, ViewOptions, ViewQuery } from '@/enum/views';
import { beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { v2MonitorManage } from '@/common/monitor';
import { studentAppConfig } from '@/config/studentAppConfig';
import { asWindow, type FakePage, FakeWindow } from '@test/support/fakeWindow';
import { BrowserViewManager } from './BrowserViewManager';

// Bootstrap scripts exist only after a build, and no page runs them here.
vi.mock('../pageScripts', () => ({ pageScripts: () => ({}) }));

beforeAll(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  studentAppConfig._bootstrap();
});

let window: FakeWindow;
let manager: BrowserViewManager;
beforeEach(() => {
  window = new FakeWindow();
  manager = new BrowserViewManager(asWindow(window));
});

/**
 * The cast hides the `errMsg` answer, so a test that cares whether creation worked has to look at
 * a property such as `name`.
 */
const add = (name: string, options: Partial<ViewOptions> = {}): ViewInfo =>
  manager.createBrowserView({ name, ...options }) as ViewInfo;

test('a view is found by its id, and by its name only without one', () => {
  const [room, other] = [add('room'), add('other')];
  const found = (query?: ViewQuery) => manager.getBrowserView(query)?.name;
  expect(found({ name: 'room' })).toBe('room');
  // With both given, the id decides and the name is not compared.
  expect(found({ id: other.id, name: 'room' })).toBe('other');
  // An unknown id does not fall back on the name, although a view called `room` exists.
  expect(found({ id: 9999, name: 'room' })).toBeUndefined();
  // Ids are not converted, so the right number as a string finds nothing.
  expect(found({ id: String(room.id) as unknown as number })).toBeUndefined();
  // `constructor` is a property that plain objects inherit. Looking it up must not produce a view
  // that nobody added.
  expect([found(), found({}), found({ name: 'constructor' })]).toEqual([undefined, undefined, undefined]);
});

test('a name belongs to one view until that has ended', () => {
  const first = add('room');
  expect(() => add('room')).toThrow('bv name 重复！');
  expect(manager.getBrowserViews()).toEqual([first]);
  expect(first.bounding).toEqual({ x: 0, y: 0, width: 10, height: 10 });
  expect(manager.destroyBrowserView({ name: 'room' })).toBe(true);
  // The first call has removed the view, so the second finds none and answers undefined, not
  // false.
  expect(manager.destroyBrowserView({ name: 'room' })).toBeUndefined();
  expect(BrowserViewManager.getBrowserViewAliasById(first.id)).toBeUndefined();
  expect(add('room').id).not.toBe(first.id);
});

test('there is one help centre, whichever pages ask for it, until it has closed', () => {
  const [first, second, other] = ['helpCenter_1', 'helpCenter_2', 'camera_1'].map((name) =>
    add(name, { type: 'UIBV' }),
  );
  // The second request gets the info of the first help centre, so there are two views: that one
  // and the camera.
  expect([second, manager.getBrowserViews().length]).toEqual([first, 2]);
  // It has the same type as the help centres but not their name prefix, so it becomes a view of
  // its own.
  expect(other.name).toBe('camera_1');
  // This id is that of the first help centre, as both requests were answered with the same view.
  manager.destroyBrowserView({ id: second.id });
  expect(add('helpCenter_3', { type: 'UIBV' }).name).toBe('helpCenter_3');
});

test('all views end with their manager, after it has said so', () => {
  const { id } = add('room');
  add('overlay', { type: 'UIBV' });
  const alive: number[] = [];
  manager.on('Destroy', () => alive.push(window.views().length));
  manager.destroy();
  // Both views were still on the window when the handler ran, so the event comes before the first
  // of them ends.
  expect(alive).toEqual([2]);
  expect([window.views(), manager.getBrowserViews(), manager.getTopBrowserView()]).toEqual([[], [], null]);
  expect(BrowserViewManager.getBrowserViewAliasById(id)).toBeUndefined();
  window.destroy();
  // Once the window is destroyed, creation gives up before it builds a view, and the error comes
  // back as an answer.
  expect(manager.createBrowserView({ name: 'late' })).toHaveProperty('errMsg');
  expect(manager.getBrowserViews()).toEqual([]);
});

test('a view that cannot be updated or ended is an answer, not an error, and its name is free again', () => {
  add('stuck');
  const broken = (): never => {
    throw new Error('no page');
  };
  // `loadFile` breaks the update to a local address, and `toolsOpen` breaks the ending of the
  // view.
  Object.assign(manager.getBrowserViewWebContent({ name: 'stuck' })!, { loadFile: broken, toolsOpen: broken });
  expect(manager.updateBrowserView({ name: 'stuck', url: '/a.html' })).toHaveProperty('errMsg.message', 'no page');
  expect(manager.destroyBrowserView({ name: 'stuck' })).toBe(false);
  // The name is free although ending failed, because the view is unregistered before its page is
  // ended.
  expect(add('stuck')).toHaveProperty('name', 'stuck');
});

const web = 'https://www.korvani.test/child';
// Each row has a title, the options and the expected result. In the last one the
// `__browserViewName__=room` already in the address is replaced where it stands, the parent's name
// is appended, `#top` stays at the end, and `urlSearch` is passed through untouched.
test.each<[string, Omit<ViewOptions, 'name'>, { url: string; search?: unknown }]>([
  ['no parent', { url: web, urlSearch: { search: 'a=1' } }, { url: web, search: { search: 'a=1' } }],
  [
    'a local page with a query',
    { url: '/http/child.html', urlSearch: { search: 'a=1', hash: 'b' }, parentBVName: 'room' },
    { url: '/http/child.html', search: { search: 'a=1&__parentBVName__=room&__browserViewName__=child', hash: 'b' } },
  ],
  [
    'a local page without one',
    { url: '/child.html', parentBVName: 'a&b' },
    { url: '/child.html', search: { search: '__parentBVName__=a%26b&__browserViewName__=child' } },
  ],
  [
    'an address of the web',
    { url: `${web}?a=1&__browserViewName__=room#top`, urlSearch: { search: 'b=2' }, parentBVName: 'room' },
    { url: `${web}?a=1&__browserViewName__=child&__parentBVName__=room#top`, search: { search: 'b=2' } },
  ],
])('a nested view finds its own and its parent name in its address: %s', (_, options, wanted) => {
  expect(manager.appendUrlArguments({ name: 'child', ...options })).toEqual(wanted);
});

test('services with views above all others hear when a view has come up', () => {
  const heard = vi.fn();
  manager.on('TopLevelChange', heard);
  // Runs the actions in turn and notes the total number of events after each. Both creations,
  // raising a view and showing it again add one, which gives 1, 2, 3 and finally 4. Lowering,
  // hiding and resizing add none, nor does an unknown name.
  const counts = [
    () => add('room'),
    () => add('other'),
    () => manager.setTopBrowserView('room'),
    () => manager.setBottomBrowserView('room'),
    () => manager.setBrowserViewStatus({ name: 'room', status: 'hide' }),
    () => manager.updateBrowserView({ name: 'room', bounding: { x: 1, y: 2, width: 3, height: 4 } }),
    () => manager.setBrowserViewStatus({ name: 'room', status: 'show' }),
    () => manager.setTopBrowserView('nobody'),
  ].map((action) => (action(), heard.mock.calls.length));
  expect(counts).toEqual([1, 2, 3, 3, 3, 3, 4, 4]);
});

test('the highest of some views is told by its name', () => {
  add('room');
  add('courseContainer');
  const both = [{ name: 'room' }, { name: 'courseContainer' }];
  expect(manager.judgeTopIndex(both)).toBe('courseContainer');
  manager.setTopBrowserView('room');
  // A name without a view is passed over and does not spoil the answer for the others.
  expect(manager.judgeTopIndex([...both, { name: 'nobody' }])).toBe('room');
  expect(manager.judgeTopIndex([{ name: 'nobody' }])).toBeUndefined();
  manager.setBrowserViewStatus({ name: 'room', status: 'hide' });
  // Hiding a view leaves it at its place in the order, so `room` is still the top one.
  expect(manager.getTopBrowserView()).toMatchObject({ name: 'room', parentId: window.id });
});

test('the steps of a view reach the monitoring in their order', () => {
  const steps = vi.spyOn(v2MonitorManage, 'perfomaceForBWBV');
  add('room');
  manager.destroyBrowserView({ name: 'room' });
  // In the order the manager tracks them, these are CREATE, INIT, CREATED, DESTORY and DESTORYED.
  // No load step is among them, since the view has no address.
  expect(steps.mock.calls.map(([{ hookid }]) => hookid)).toEqual([1, 2, 4, 5, 6]);
});

test('an overlay whose page hangs or never loads is taken away, and the pages hear of it', async () => {
  // The clock has to be faked before the overlays are added, because their waiting begins with
  // their creation. The real one is put back even if an assertion fails.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const url = 'https://course.korvani.test/page';
  // Has an address but is not of type `UIBV`, so nobody watches it, and it stays although its page
  // never reports a load.
  add('room', { url });
  const [loads, hangs, wakes] = ['load-finished', 'unresponsive', 'responsive'] as const;
  // Maps the name of each overlay to the events its page emits, in that order.
  const overlays = {
    well: [loads],
    // On a busy computer, a page that loads can be silent for a while.
    slow: [hangs, wakes, loads],
    late: [hangs, loads, wakes],
    hangs: [loads, hangs],
    silent: [],
    hangsAsItLoads: [hangs],
    neverWakes: [hangs, loads],
  };
  for (const [name, events] of Object.entries(overlays)) {
    const { id } = add(name, { url, type: 'UIBV' });
    const page = manager.getBrowserViewWebContent({ id }) as unknown as FakePage;
    for (const event of events) page.emit(event);
  }
  const names = () => manager.getBrowserViews().map(({ name }) => name);
  await vi.advanceTimersByTimeAsync(30_000);
  // After 30 seconds only `hangs` has gone, the one that had loaded before it stopped responding.
  // The others that fail are given longer.
  expect(names()).toEqual(['room', 'well', 'slow', 'late', 'silent', 'hangsAsItLoads', 'neverWakes']);
  await vi.advanceTimersByTimeAsync(30_000);
  // After 60 seconds those that never loaded or never woke have gone too. `slow` and `late` stay,
  // as each has both loaded and woken, in whichever order.
  expect(names()).toEqual(['room', 'well', 'slow', 'late']);
  const lost = ['hangs', 'silent', 'hangsAsItLoads', 'neverWakes'];
  // The messages come in the order of removal, so `hangs` is first. The empty object matches
  // whatever extra information was sent along.
  expect(window.page.sent).toMatchObject(lost.map((name) => ['overlayViewLost', { name }, {}]));
});
