// @vitest-environment jsdom
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { conf } from '../conf';
import { eventBus } from '../eventBus';
import { homeAppStore } from '../store';
import { $toast } from '../widgets/toast';
import { $openPage } from '.';
import { h5PluginAction } from './h5PluginAction';

// Vitest hoists both mocks above the imports. The automatic mock of the toast records its calls
// and draws nothing.
vi.mock('../router', () => ({ router: { reopenTopRoute: vi.fn() } }));
vi.mock('../widgets/toast');

/**
 * Has the shape of the mock's call list: one call with one argument. Spreading it twice therefore
 * stands for two failures.
 */
const FAILED = [[{ msg: '加载失败，请重试' }]];
const all = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)];
/**
 * Judges by the inline style alone, so an overlay hidden through a class would still count.
 */
const shown = () => all('.web-page-overlay').filter(({ style }) => style.display !== 'none');
const toasts = () => vi.mocked($toast).mock.calls;

beforeEach(() => void vi.useFakeTimers().clearAllMocks());
// Pending timers run out while their elements still exist. Otherwise, a page left open here could
// report its failure in the next test.
afterEach(async () => {
  await vi.runAllTimersAsync();
  document.body.replaceChildren();
});

test('a page that does not come is given up after 20 s; a script address never gets a frame', async () => {
  const afterLeave = vi.fn();
  $openPage({ afterLeave });
  // One millisecond before the limit the mask must still be there, and the next millisecond must
  // take it away. Together the two steps pin the limit to exactly 20,000 ms.
  await vi.advanceTimersByTimeAsync(19_999);
  expect([all('.loading-mask:not(.gone)').length, toasts()]).toEqual([1, []]);
  await vi.advanceTimersByTimeAsync(1);
  expect([all('.web-page-overlay, .loading-mask:not(.gone)'), toasts()]).toEqual([[], FAILED]);
  expect(afterLeave).toHaveBeenCalledOnce();

  $openPage({ loadUrl: 'javascript:alert(1)//https://a.test' });
  expect([all('body iframe'), toasts()]).toEqual([[], [...FAILED, ...FAILED]]);
});

test('a page for pupils asks for the login first', () => {
  const showLogin = vi.fn();
  eventBus.$once('showLogin', showLogin);
  homeAppStore.dispatch('setIsLogin', false);
  // `$openPage` returns before it mounts anything, so there is neither a page object nor an
  // overlay.
  expect($openPage({ loadUrl: 'https://a.test/', isCheckLogin: true })).toBeUndefined();
  expect([showLogin.mock.calls.length, shown()]).toEqual([1, []]);
});

test('the button that opens a page does not keep the focus', () => {
  const button = document.body.appendChild(document.createElement('button'));
  button.onclick = () => $openPage({ loadUrl: 'https://a.test/' });
  // `click()` does not move the focus by itself, so the button has to receive it first.
  // `document.activeElement` is the body again once nothing holds the focus.
  button.focus();
  button.click();
  expect([shown().length, document.activeElement]).toEqual([1, document.body]);
});

// Only a query parameter of exactly this name counts. In the last row the text is once the value
// of `a` and once part of the hash, so a plain text search would wrongly find it.
test.each([
  ['?__tips__=1', true],
  ['?__tips__=0', false],
  ['?x__tips__=1', false],
  ['?a=__tips__=1#__tips__=1', false],
])('a page opened from %s belongs to the test environment: %s', async (address, is) => {
  // Changes the address without loading a page. The address outlives the test, so the next one
  // sets its own.
  history.replaceState(null, '', address);
  $openPage({ loadUrl: 'https://a.test/' });
  await vi.advanceTimersByTimeAsync(0);
  expect((all('body iframe') as HTMLIFrameElement[])[0].src.includes('__tips__=1')).toBe(is);
});

test('each overlay hears its own frame and the home window, and nobody else', async () => {
  history.replaceState(null, '', '?__tips__=1');
  // Each option shows in one number below: `screenType` gives the first frame 50% of the width,
  // and the empty `headerLayout` leaves two headers for three overlays.
  $openPage({ loadUrl: 'https://a.test/?a=1#top', screenType: 1, winName: 'first' });
  $openPage({ loadUrl: 'https://a.test/', headerLayout: [] });
  $openPage({ loadUrl: 'https://a.test/' });
  await vi.advanceTimersByTimeAsync(0);
  const [first] = all('body iframe') as HTMLIFrameElement[];
  expect([first.id, first.style.width, all('.win-header').length]).toEqual(['first', '50%', 2]);
  // The fake clock stands still, so the time stamp can be compared exactly. The added parameters
  // must come before the hash, or they would not be part of the query.
  expect(first.src).toBe(`https://a.test/?a=1&__tips__=1&timeStamp=${Date.now()}#top`);

  // Delivers a message as if `source` had sent it, and returns how many overlays are still
  // visible. The own property `source` hides the read-only one of the event's prototype.
  async function hear(source: Window | null, data: unknown, origin = 'https://a.test'): Promise<number> {
    const event = new MessageEvent('message', { data, origin });
    window.dispatchEvent(Object.defineProperty(event, 'source', { value: source }));
    await vi.advanceTimersByTimeAsync(0);
    return shown().length;
  }
  // A sender that is no overlay's frame closes nothing, and data that is null must not throw.
  expect(await hear(null, { action: 'closePage' })).toBe(3);
  expect(await hear(first.contentWindow, null)).toBe(3);
  const playback = { action: 'openPlayback', url: 'https://www.korvani.test/' };
  expect(await hear(first.contentWindow, playback)).toBe(3);
  // Only a page that may call the client can have a room opened.
  expect(toasts()).toEqual([]);
  // The permission holds for a single call. The toast about the unsupported room proves that the
  // request now gets through.
  vi.spyOn(conf.KCefClient, 'whenSenderMayCall').mockResolvedValueOnce();
  expect(await hear(first.contentWindow, playback)).toBe(3);
  expect(toasts()).toEqual([[{ msg: '不支持此类直播间，请联系辅导老师吧～' }]]);
  // An earlier client cannot tell who may call it. Only the school's pages may then.
  vi.spyOn(conf, 'KCefClient', 'get').mockReturnValue({ ...conf.KCefClient, whenSenderMayCall: undefined });
  for (const origin of ['https://a.test', 'https://www.korvani.test'])
    expect(await hear(first.contentWindow, playback, origin)).toBe(3);
  // One toast comes from the permitted call above and one from the second origin. The first origin
  // adds none.
  expect(toasts()).toHaveLength(2);
  // A frame closes only its own overlay, so three become two. The window's own message then closes
  // both that remain.
  expect(await hear(first.contentWindow, { action: 'intercept', operate: 'back' })).toBe(2);
  expect(await hear(window, { action: 'closePage' })).toBe(0);
});

test('a client with a view of its own shows the page there, below a header that goes with the view', async () => {
  const loadURLByCurrentBV = vi.fn();
  // Reports the closing at once, inside the call. The second view of the loop lacks this method,
  // so there the back button has to close the overlay directly.
  const view = { loadURLByCurrentBV, triggerCurrentBVClose: () => eventBus.$emit('finishCloseBV') };
  const closed = vi.fn();
  eventBus.$on('closeIframe', closed);
  // Runs even if an expectation fails. Without it, later tests would still find a client with its
  // own view.
  onTestFinished(() => (eventBus.$off('closeIframe', closed), void delete conf.KCefClient.IdeBvSDK));
  const headers = () => all('.host-view-overlay .win-header').length;

  for (const IdeBvSDK of [view, { loadURLByCurrentBV }]) {
    conf.KCefClient.IdeBvSDK = IdeBvSDK;
    expect($openPage({ loadUrl: 'https://a.test/', type: 1 })).toBeUndefined();
    // `$openPage` does not wait for the import of the host view, so the header exists only after
    // this.
    await vi.dynamicImportSettled();
    expect([headers(), shown(), loadURLByCurrentBV.mock.lastCall]).toEqual([1, [], ['https://a.test/']]);
    all('.host-view-overlay .left button')[0].click();
    expect(headers()).toBe(0);
  }
  for (const loadUrl of ['', 'javascript:alert(1)']) $openPage({ loadUrl, type: 1 });
  await vi.dynamicImportSettled();
  // The two refused addresses load nothing but still emit "closeIframe". With the two back buttons
  // that makes four events for two loads.
  expect([headers(), loadURLByCurrentBV.mock.calls.length, closed.mock.calls.length]).toEqual([0, 2, 4]);
});

test('reports lie over each other, and one without a web address does not open', () => {
  for (const url of ['', 'javascript:1', 'https://a.test/1', 'https://a.test/2']) h5PluginAction('openReport', { url });
  // Every plain object inherits this name. It must not pass for an action, and it adds no toast to
  // the two from the bad addresses.
  h5PluginAction('constructor');
  expect(toasts()).toEqual(Array(2).fill([{ msg: '报告地址无效！' }]));
  expect(all('.report-overlay').map(({ style }) => style.zIndex)).toEqual(['999991', '999992']);
  all('.report-overlay [aria-label=关闭]')[1].click();
  expect(all('.report-overlay iframe').map((frame) => frame.getAttribute('src'))).toEqual(['https://a.test/1']);
});

test('a report that hangs or is refused says so after 20 s at the latest, and is loaded anew on request', async () => {
  h5PluginAction('openReport', { url: 'https://a.test/1' });
  // Frames first, then failure messages: [1, 0] is a report that loads or has loaded, [0, 1] one
  // that was given up.
  const state = () => [all('.report-overlay iframe').length, all('.report-overlay .empty-state').length];
  const refresh = async () => {
    all('.empty-state button')[0].click();
    await vi.advanceTimersByTimeAsync(0);
  };
  await vi.advanceTimersByTimeAsync(19_999);
  expect(state()).toEqual([1, 0]);
  await vi.advanceTimersByTimeAsync(1);
  expect(state()).toEqual([0, 1]);
  await refresh();
  expect(state()).toEqual([1, 0]);
  // The browser also fires "load" for its own error page.
  for (const event of ['load', 'error']) all('iframe')[0].dispatchEvent(new Event(event));
  await vi.advanceTimersByTimeAsync(0);
  expect(state()).toEqual([0, 1]);
  await refresh();
  // A page of another origin has no readable document.
  const frame = Object.defineProperty(all('iframe')[0], 'contentDocument', { value: null });
  frame.dispatchEvent(new Event('load'));
  // Longer than the 20 s limit, so the report stays only if "load" has ended the wait.
  await vi.advanceTimersByTimeAsync(30_000);
  expect([...state(), all('.loading-mask:not(.gone)').length]).toEqual([1, 0, 0]);
});
