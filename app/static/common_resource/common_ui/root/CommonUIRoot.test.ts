// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { ClassWindow } from '@test/support/classWindow';

const SHARED = 'COMMON_UI_RESIDENT_MULTIPLE';
const ENERGY = 'COMMON_UI_RESIDENT_SINGLE_EnergyShow';

/**
 * Sets up one overlay view with a fake loader and fake notices. The view gets its name only with
 * the first `inject`, because `UIInject` sets it; until then the name is empty.
 */
async function overlayPage(name: string) {
  const window = new ClassWindow();
  const { id, CommonUIRoot } = await window.page('/common-ui.html', () => import('./CommonUIRoot'));
  const load = async () => ({ default: {} });
  // Only the name 'ask' counts as an open dialog here. For other names the fake returns an empty
  // text, which `closeComponent` takes as "no such dialog".
  const notices = {
    openCommonUIDialog: vi.fn(),
    showCommonUIToast: vi.fn(),
    closeCommonUIDialogs: vi.fn((name?: string) => (name === 'ask' ? name : '')),
  };
  const root = new CommonUIRoot({ EnergyShow: load, CameraUpload: load }, notices);
  root._start();
  // Makes the request at once and returns the promise of `window.pass()`, so a test can await what
  // follows from it.
  const inject = (kind: string, componentName: string, more?: object) => (
    root.UIInject(name, kind, JSON.stringify({ componentName, ...more })),
    window.pass()
  );
  const state = (): string =>
    !window.views.has(id) ? 'gone' : window.views.get(id)!.isShrunk ? 'shrunk' : 'over the class';
  return { window, root, inject, state };
}

type Page = Awaited<ReturnType<typeof overlayPage>>;
const failing =
  (kind: string) =>
  async ({ inject, root }: Page) => (await inject(kind, 'one'), root.fail(new Error('broken')));

// Each row has a label, the name of the view, the act, the types expected in close reports and the
// state at the end. Dialogs are missing from the reports after an error because `fail` filters
// them out, and in the shared view `fail` returns before it reports.
test.each<[string, string, (page: Page) => Promise<unknown>, string[], string]>([
  ['an unknown kind', 'view', ({ inject }) => inject('constructor', 'one'), ['constructor'], 'gone'],
  ['no kind', 'view', ({ inject }) => inject('', 'one'), [], 'gone'],
  ['a preload', 'view', ({ inject }) => inject('Preload', 'one'), ['Preload'], 'gone'],
  ['no request at all', 'view', async () => {}, [], 'gone'],
  ['an error', 'view', failing('CameraUpload'), ['CameraUpload'], 'gone'],
  ['an error in a dialog', 'view', failing('Dialog'), [], 'gone'],
  ['an error in the board', ENERGY, failing('EnergyShow'), ['EnergyShow'], 'shrunk'],
  ['an error in the shared view', SHARED, failing('Dialog'), [], 'shrunk'],
  ['a dialog that waits', 'view', ({ inject }) => inject('Dialog', 'one'), [], 'over the class'],
])('without an opener that listens, after %s', async (_, name, act, reported, state) => {
  const page = await overlayPage(name);
  await act(page);
  // Ten seconds cover the longest wait, that of a view which never gets a request. The other empty
  // views leave one second after their last entry has gone.
  await page.window.pass(10_000);
  expect(page.window.heard('onCloseClick')).toEqual(reported.map((type) => ({ type, componentName: 'one' })));
  expect(page.state()).toBe(state);
});

test('each request makes its component anew, and one close ends all of its kind', async () => {
  const { window, root, inject, state } = await overlayPage(ENERGY);
  const keys = new Set();
  // Three requests give three keys, but the second 'a' is refused by the queue. The count
  // therefore goes to 1 and then 2, which makes two size events.
  for (const name of ['a', 'a', 'b']) keys.add((await inject('EnergyShow', name), root.shown.get('EnergyShow')?.key));
  expect([keys.size, root.commonUIQueue.number, window.heard('setDefaultSizeBrowserView').length]).toEqual([3, 2, 2]);
  // Neither event may close anything: the first names another view, and the second only acts on
  // the shared view.
  window.emit('commonUIClose', { name: 'another', all: true });
  window.emit('commonUIGlobalErrorReset');
  await window.pass();
  expect(root.shown.size).toBe(1);
  // Removes 'a' and 'b' together, so the count falls from 2 to 0 in one step and the shrinking is
  // announced once.
  root.handlerClose('EnergyShow');
  await window.pass();
  expect([root.shown.size, window.heard('setMiniSizeBrowserView')]).toEqual([0, [{ name: ENERGY }]]);
  // This request has to cancel the timer that the close before it has started, or the view would
  // shrink while 'c' is showing.
  await inject('EnergyShow', 'c');
  await window.pass(10_000);
  expect(state()).toBe('over the class');
});

test('a view that is taken over drops what it showed, and gives the camera back', async () => {
  const { window, root, inject } = await overlayPage('view');
  await inject('CameraUpload', 'old');
  // `__reset` closes everything before the new entry is queued, so 'old' goes and 'new' stays. A
  // dialog is drawn by the notices and not through `shown`, which is why that map is empty.
  await inject('Dialog', 'new', { __reset: true });
  expect([root.shown.size, root.commonUIQueue.getValue()]).toEqual([0, [{ type: 'Dialog', componentName: 'new' }]]);
  expect(window.heard('listenToVuexChange')).toEqual([{ key: 'setOpenMyCamera', data: false }]);
});

test('the shared view drops toasts and dialogs by name, and is reset by the chord and by twelve clicks in the corner', async () => {
  const { window, root, inject } = await overlayPage(SHARED);
  for (const [kind, name] of [
    ['Toast', 'tell'],
    ['Dialog', 'ask'],
    ['CameraUpload', 'photo'],
  ])
    await inject(kind, name);
  // A toast leaves the queue by its own close report, while dialogs are closed by name through
  // `commonUIClose`. The photo stays, since the fake notices know no dialog of that name.
  window.emit('onCloseClick', { type: 'Toast', componentName: 'tell' });
  for (const componentName of ['ask', 'photo']) window.emit('commonUIClose', { name: SHARED, componentName });
  await window.pass();
  expect(root.commonUIQueue.getValue()).toEqual([{ type: 'CameraUpload', componentName: 'photo' }]);

  const resets = () => window.heard('COMMON_UI_KEY_CODE_RESET').length;
  const click = (screenX: number) => dispatchEvent(new MouseEvent('click', { screenX, screenY: 5 }));
  const before = resets();
  // Eleven clicks at 5 count, as the corner includes its limit. The one at 6 lies outside, so the
  // counter stands at 11 and nothing is reset yet.
  [...Array<number>(11).fill(5), 6].forEach(click);
  expect([resets(), root.shown.size]).toEqual([before, 1]);
  // The twelfth click in the corner triggers the reset.
  click(0);
  expect([resets(), root.shown.size]).toEqual([before + 1, 0]);
  dispatchEvent(new KeyboardEvent('keydown', { ctrlKey: true, shiftKey: true, altKey: true, keyCode: 187 }));
  expect(resets()).toBe(before + 2);
});
