// @vitest-environment jsdom
// @vitest-environment-options { "url": "https://www.korvani.test/page" }
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { TrackingSdk } from './TrackingSdk';
import type { Fields } from './types';

/**
 * Hoisted code runs before the imports, so the modules under test already see this user agent when
 * they load. `host` is shared by the mock and the tests.
 */
const { host } = vi.hoisted(() => {
  Object.defineProperty(navigator, 'userAgent', { value: 's_kyform_vc/1' });
  vi.spyOn(console, 'log').mockImplementationOnce(() => {});
  return { host: { code: 0, points: {} } };
});

vi.mock('./request', () => ({ request: vi.fn(), ask: async () => host.points }));

const OWN = 'the-own-id';
const HOUR = 3_600_000;
const badges = () => document.querySelectorAll('.tool-test-status').length;

beforeEach(() => {
  vi.useFakeTimers();
  localStorage.clear();
  // This is the key under which `WebPlatform` keeps 'cuid', so the SDK finds an id and does not
  // create one.
  localStorage.setItem('__vd_cuid', OWN);
  document.body.replaceChildren();
  // Changed in place, because the mocks read this same object.
  Object.assign(host, { code: 0, points: { errNo: 0, data: [{ point_name: 'A' }] } });
  vi.stubGlobal('h5PluginAction', (_action: string, _params: Fields, answer: (reply: Fields) => void) =>
    answer({ isSuc: true, isTrackTest: true, connectCode: host.code }),
  );
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/**
 * `before` runs between configuration and start, where an application would call `check`. Pages
 * made in one test share storage and document.
 */
function page(before?: (sdk: TrackingSdk) => void): TrackingSdk {
  const sdk = new TrackingSdk();
  sdk.config({ zpID: 'P', logUrl: '/log', useLocalRules: true });
  before?.(sdk);
  sdk.init();
  return sdk;
}

/**
 * Advancing the clock by 1 ms also lets pending promises settle, so the id is read after the start
 * has done its work.
 */
const deviceOf = async (sdk: TrackingSdk) => (await vi.advanceTimersByTimeAsync(1), String(sdk.sm.$dm.$global.i));

test('two pages that an app puts under test together leave the device its own id', async () => {
  host.code = 123;
  const pages = [page(), page()];
  for (const one of pages) expect(await deviceOf(one)).toBe('123');
  // The address stays '/log' because the test came from the app and not from the page's address.
  expect([badges(), pages[0].sm.$config.get().logUrl]).toEqual([2, '/log']);
  host.code = 0;
  expect(await deviceOf(page())).toBe(OWN);
});

// A refusal shows its text and starts nothing. An empty list of points gives a warning, but the
// test still begins.
test.each([
  [{ errNo: 1, errStr: '连接码不存在' }, '连接码不存在', 0],
  [{ errNo: 0 }, '设备已与平台连接~ \n拉取到的测试点集合为空，请留意!', 1],
])('the platform’s answer %j is shown', async (points, text, shown) => {
  Object.assign(host, { code: 123, points });
  const alert = vi.fn();
  vi.stubGlobal('alert', alert);
  await deviceOf(page());
  expect([alert.mock.calls, badges()]).toEqual([[[text]], shown]);
});

test('a tester binds a code, and five quick taps begin the test and end it', async () => {
  const answers = ['', '77'];
  vi.stubGlobal('prompt', () => answers.shift());
  vi.stubGlobal('confirm', () => true);
  const sdk = page();
  await expect(sdk.qa.bindGlobalCuid()).rejects.toBe('连接码不能为空');
  expect(await sdk.qa.bindGlobalCuid()).toEqual({ cuid: 77, msg: '绑定成功' });
  sdk.qa.addEventHandler();
  // Taps 200 ms apart are just close enough to count as one series. The last 10 ms reach the
  // moment when the series is evaluated.
  async function taps(count: number) {
    for (let tap = 0; tap < count; tap++) {
      document.dispatchEvent(new Event('touchstart'));
      await vi.advanceTimersByTimeAsync(200);
    }
    await vi.advanceTimersByTimeAsync(10);
    return [badges(), await deviceOf(sdk)];
  }
  expect([await taps(4), await taps(5), await taps(5)]).toEqual([
    [0, '77'],
    [1, '77'],
    [0, OWN],
  ]);
});

// Exactly three hours is already too old. The 10 ms of leeway in the first row cover the 1 ms by
// which `deviceOf` moves the clock.
test.each([
  [3 * HOUR - 10, '123'],
  [3 * HOUR, OWN],
])('a page that takes up a test saved %i ms ago reports as %s', async (age, id) => {
  host.code = 123;
  await deviceOf(page());
  host.code = 0;
  vi.setSystemTime(Date.now() + age);
  expect(await deviceOf(page(({ qa }) => qa.check()))).toBe(id);
});
