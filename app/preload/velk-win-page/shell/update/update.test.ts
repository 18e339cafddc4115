// @vitest-environment jsdom
// Tests the panel with a fake client, whose downloads report what each test wants.
import { EventEmitter } from 'node:events';
import { beforeEach, expect, test, vi } from 'vitest';
import { type Asked, late, mountPage, type Reply } from '@test/support/homePages';

type Report = (report?: object) => void;

const host = new EventEmitter();
let place: string;
/**
 * Both answers are emitted inside the call itself, so only a listener that is registered before
 * the request hears them. Version 5.1.2600 counts as XP (major 5, minor 1), which leaves the
 * reported system text to decide the name.
 */
const invokeMethod = vi.fn((name: string) => {
  if (name === 'getOSVersion') host.emit('RetOSVersion', { versionCode: '5.1.2600' });
  if (name === 'startUpdate') host.emit('UpdateDir', { PATH: place });
});
/**
 * Resolves without reporting anything. Tests take the report callback from the last call and play
 * the client's part themselves.
 */
const startDownload = vi.fn<(task: object, report: Report) => Promise<void>>(() => Promise.resolve());
const [addEventListener, removeEventListener] = [host.on.bind(host), host.off.bind(host)];
class LectureDownloadManager {
  startDownload = startDownload;
  stopDownload = async (): Promise<void> => undefined;
}
// The panel and the event bus are imported dynamically below, because static imports would be
// hoisted above this stub.
vi.stubGlobal('KCefClient', { invokeMethod, addEventListener, removeEventListener, LectureDownloadManager });

const { eventBus } = await import('../eventBus');
const { default: UpdatePanel } = await import('./UpdatePanel.vue');

const updateInfo = { taskId: 31, url: 'https://a.test/b.exe', content: '快-#稳', vcname: '2', forceUpdate: 0 };
const offer = (more?: object): Reply => ({ match: 1, updateInfo: { ...updateInfo, ...more } });
const calls = (name: string) => invokeMethod.mock.calls.filter((call) => call[0] === name).length;

/**
 * The version goes into the address before mounting, since the panel decides once, during setup,
 * whether to listen for "SystemInfo". The default 424 is just below the limit of 425.
 */
async function start(upgrade: Reply, versionCode = '424') {
  history.replaceState(null, '', `?versionCode=${versionCode}`);
  const page = await mountPage(UpdatePanel, { upgrade, reported: {} });
  const send = async (event: string, ...payload: unknown[]): Promise<void> => {
    host.emit(event, ...payload);
    await page.pass();
  };
  return { ...page, send };
}

// Clearing the mocks forgets their calls but keeps the fake answers. `place` is read at each
// "startUpdate", so a test may change it at any time.
beforeEach(() => {
  vi.clearAllMocks();
  localStorage.clear();
  place = '/downloads/Update.exe';
});

// A missing version counts as 0 and is therefore below 425.
test.each([
  ['424', 1],
  ['', 1],
  ['425', 0],
])('a client of version "%s" is asked about %d times when it tells of the computer', async (version, times) => {
  const page = await start(offer(), version);
  await page.send('SystemInfo', {});
  expect([page.asked('upgrade').length, page.all('.update').length]).toEqual([times, times]);
});

// Without a system record the name stays empty, although the version alone already says XP. Linux
// matches no known Windows and falls back to 7.
test.each<[system: unknown, told: Asked['fields'][string]]>([
  [undefined, ''],
  [{ systemVersion: 'Windows XP' }, 'winxp'],
  [{ systemVersion: 'Windows10' }, 'win10'],
  [{ systemVersion: 'Linux' }, 'win7'],
])('of a computer with %j the school is told "%s"', async (SystemInfo, osVersion) => {
  const page = await start(offer());
  await page.send('SystemInfo', { SystemInfo });
  expect(page.asked('upgrade')).toMatchObject([{ osVersion, vc: '424', appId: 'velkinora', os: '3' }]);
});

// Only 0 and the empty text allow closing. A missing value becomes the text "undefined" and so
// counts as forced.
test.each([
  [0, 1],
  ['', 1],
  [1, 0],
  ['1', 0],
  [undefined, 0],
])('a panel whose answer forces %j has %d crosses', async (forceUpdate, crosses) => {
  const page = await start(offer({ forceUpdate }));
  await page.send('SystemInfo', {});
  expect([page.text('.tips p'), page.all('[aria-label=关闭]').length]).toEqual(['1、快|2、稳', crosses]);
});

test('an update that the client cannot install is not offered, even if it is forced', async () => {
  place = '';
  const page = await start(offer({ forceUpdate: 1 }));
  await page.send('SystemInfo', {});
  expect([page.asked('upgrade').length, page.text()]).toEqual([1, '']);
  // The arguments are `isAutomatic` and `isInteractive`: a check by hand, which must answer even
  // when there is nothing to offer.
  eventBus.$emit('checkUpdate', false, true);
  await page.pass();
  expect(page.text()).toContain('您已是最新版本');
});

// Parts compare as numbers: as plain text, 1.9.9 would rank above 1.10.0. An equal version is not
// newer, and forcing does not override this.
test.each(['1.9.9', '1.10.0', '1.11'])('version %s is offered only to a pupil who has an older one', async (vcname) => {
  localStorage.versionName = '1.10.0';
  const page = await start(offer({ vcname, forceUpdate: 1 }));
  await page.send('SystemInfo', {});
  expect(page.all('.update')).toHaveLength(Number(vcname === '1.11'));
});

test('a failed check is shown only to a pupil who has asked for it, once for several presses', async () => {
  const page = await start(late(1000, new Error('time-out')));
  await page.send('SystemInfo', {});
  await page.pass(1000);
  expect(page.text()).toBe('');
  // The second press cancels the first request, whose rejection stays silent, so a single message
  // remains.
  for (let presses = 0; presses < 2; presses++) eventBus.$emit('checkUpdate', false, true);
  await page.pass(500);
  expect(page.text()).toBe('');
  await page.pass(500);
  expect(page.text()).toBe('检查更新失败，请稍后再试');
});

test('reports of a download that the pupil has left are ignored, even at its very end', async () => {
  const page = await start(offer());
  await page.send('SystemInfo', {});
  for (const leavesAfter of ['progress', 'done']) {
    if (leavesAfter === 'done') await page.send('SystemInfo', {});
    await page.click('升级');
    const [task, report] = startDownload.mock.lastCall!;
    expect(task).toEqual({ type: 0, id: 31, url: updateInfo.url, path: '/downloads/Update.exe' });
    report();
    // The smaller number is divided by the larger, so 100 of 80 gives 80%, not 125%.
    report({ type: 'progress', current: 100, total: 80 });
    if (leavesAfter === 'done') report({ type: 'done', code: 200 });
    await page.pass();
    expect(page.text('.progress')).toBe('80%');
    await page.click('关闭');
    // Closing has dropped the download's identity, so this report is ignored. In the second round
    // it has also cleared the 500 ms timer that would have ended the client.
    report({ type: 'done', code: 200 });
    await page.pass(1000);
  }
  expect(calls('endUpdate')).toBe(0);
});

test('an installer that does not start can be tried again, and keeps nobody from class', async () => {
  const page = await start(offer({ forceUpdate: 1 }));
  await page.send('SystemInfo', {});
  for (const tries of [1, 2]) {
    await page.click('升级');
    expect(page.all('.failure')).toHaveLength(0);
    startDownload.mock.lastCall![1]({ type: 'done', code: 200 });
    // Covers the 500 ms before "endUpdate" and the 30 s after which the update counts as failed.
    await page.pass(31_000);
    expect([calls('endUpdate'), page.text('.failure')]).toEqual([tries, '升级失败，请 下载最新安装包']);
  }
  await page.click('关闭');
  expect(page.text()).toBe('');
});
