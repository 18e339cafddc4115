import { mkdir, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { BrowserHost } from '@/shell/host';
import type { Page } from '@/shell/pages/page';
import { hasDisplay, openDisplayHere } from '@test/support/display';
import { openHost, plain } from '@test/support/host';
import { testFolder } from '@test/support/tracks';

const school = 'https://www.school.test/';

/**
 * Clicks the element with this text in the dialog in front, until it has gone or `brings` is shown. A dialog that has
 * only just opened does not react to clicks yet.
 */
async function press(host: BrowserHost, text: string, brings?: string): Promise<void> {
  const window = host.windows.front()!;
  const { shown } = host.dialogs;
  /** How many dialogs there have been when this one was in front. The next one may have an element with the same text. */
  let count: number | undefined;
  const isPressed = async (): Promise<boolean> => {
    if (brings && (await window.ask('find', brings))) return true;
    const place = await window.ask('find', text);
    if (!place) return count !== undefined;
    count ??= shown.length;
    if (shown.length === count) await host.remote.mouse(window, place.x, place.y);
    return false;
  };
  await expect.poll(isPressed).toBe(true);
}

test('dialogs and the folder picker are answered by clicks, or by closing their window', async () => {
  const host = await openHost({ [school]: plain('#fff') });
  const window = host.windows.create({ width: 800, height: 600 });
  await window.page.load(school);

  const choice = host.dialogs.message({ type: 'question', title: '退出', message: '确定吗？', buttons: ['是', '否'] });
  await press(host, '否');
  expect(await choice).toEqual({ button: 1 });

  // The page stops until its own question is answered.
  const confirmed = window.page.run('confirm("删除?")');
  await press(host, '确定');
  expect(await confirmed).toBe(true);

  const keys = { session: await window.shellSession() } as Page;
  for (const [key, answer] of [
    ['Enter', '小红'],
    ['Escape', null],
  ]) {
    const named = window.page.run('prompt("你的名字？", "小明")');
    await expect.poll(() => window.ask('find', '取消')).not.toBeNull();
    await host.remote.type(keys, '小红');
    await host.remote.press(keys, key!);
    expect(await named).toBe(answer);
  }

  const folder = await testFolder();
  await mkdir(join(folder, '课程/第一课'), { recursive: true });
  const picked = host.dialogs.pickFolder({ start: folder });
  await press(host, '课程');
  await press(host, '第一课');
  for (const name of ['../别处', 'con', '第1课.', '我的笔记']) {
    await press(host, '新建文件夹', '新建');
    await host.remote.type(keys, name);
    await press(host, '新建');
  }
  await press(host, '选择此文件夹');
  expect(await picked).toBe(join(folder, '课程/第一课/我的笔记'));
  expect(await readdir(folder, { recursive: true })).toHaveLength(3);

  const refused = host.dialogs.pickFolder({ start: folder });
  await expect.poll(() => window.ask('find', '课程')).not.toBeNull();
  await host.remote.press(keys, 'Escape');
  expect(await refused).toBeNull();
  await expect.poll(() => window.page.run('document.hasFocus()')).toBe(true);

  const left = host.dialogs.pickFolder({ start: folder });
  await expect.poll(() => window.ask('find', '课程')).not.toBeNull();
  window.close();
  expect(await left).toBeNull();
});

test('a page that asks again and again can be silenced until it is loaded anew', async () => {
  const host = await openHost({ [school]: plain('#fff') });
  const window = host.windows.create({ width: 800, height: 600 });
  await window.page.load(school);
  const answers = window.page.run(`[confirm('1'), confirm('2'), confirm('3'), prompt('4'), alert('5') ?? 'told']`);
  await press(host, '确定', '不再提示');
  await press(host, '不再提示');
  expect(await answers).toEqual([true, false, false, null, 'told']);
  expect(host.dialogs.shown.map((box) => 'message' in box && box.message)).toEqual(['1', '2']);

  await window.page.load(`${school}again`);
  const again = window.page.run(`confirm('6')`);
  await press(host, '确定');
  expect(await again).toBe(true);

  // A page that does nothing else can still be closed.
  void window.page.run(`for (;;) alert('7')`).catch(() => {});
  await press(host, '不再提示');
  window.close();
  await window.whenClosed();
});

test('a frame may ask, course-ware too, and may go before the person has answered', async () => {
  const courseware = 'http://127.0.0.1:8000/';
  const frame = 'https://course.school.test/';
  const asking = '<script>setTimeout(() => parent.postMessage(confirm("分数"), "*"))</script>';
  const host = await openHost({ [school]: plain('#fff'), [courseware]: asking, [frame]: asking });
  const { page } = host.windows.create({ width: 800, height: 600, page: { hosts: ['*.school.test'] } });
  await page.load(school);
  const open = (src: string): Promise<unknown> =>
    page.run(`void Object.assign(document.body.appendChild(document.createElement('iframe')), { src: '${src}' })`);
  await page.run(`answer = new Promise((done) => (onmessage = ({ data }) => done(data))), null`);
  await open(courseware);
  await press(host, '确定');
  expect(await page.run('answer')).toBe(true);

  await open(frame);
  await expect.poll(() => host.dialogs.shown).toHaveLength(2);
  await page.run(`document.querySelector('iframe:last-of-type').remove()`);
  await press(host, '确定');
  // The browser would end now, or when the page closes.
  const other = host.windows.create({ width: 800, height: 600 });
  page.window.destroy();
  await other.page.load(school);
  expect(await other.page.run('document.readyState')).toBe('complete');
});

test('a box names the host of a stranger’s page, but never the school for what is not its own', async () => {
  const titled = '<title>学校</title>';
  const sandbox = { 'content-security-policy': 'sandbox allow-scripts allow-modals' };
  const host = await openHost();
  host.session.onRequest(({ url }) => ({
    respond: {
      status: 200,
      headers: { 'content-type': 'text/html; charset=utf-8', ...(url.endsWith('work') && sandbox) },
      body: titled,
    },
  }));
  const hosts = ['www.school.test'];
  const window = host.windows.create({ width: 800, height: 600, page: { hosts } });
  const long = `www.school.test.${'a'.repeat(60)}.stranger.test`;
  const titles = {
    [school]: '学校',
    'https://stranger.test:8443/': 'stranger.test:8443 显示',
    'https://школа.test/': 'xn--80atdl2c.test 显示',
    [`https://${long}/`]: `…${long.slice(-40)} 显示`,
    [`${school}work`]: '此网页显示',
    [`data:text/html;charset=utf-8,${titled}`]: '此网页显示',
  };
  for (const [address, title] of Object.entries(titles)) {
    const { page } = window.createView({ hosts });
    host.dialogs.answerNext(null);
    await page.load(address);
    await expect.poll(() => page.title()).toBe('学校');
    await page.run(`prompt('请输入密码')`);
    expect(host.dialogs.shown.pop()).toMatchObject({ title, message: '请输入密码' });
  }
});

test('shortcuts work in every page of the client, whatever the order in which their keys are named', async () => {
  const host = await openHost({ [school]: plain('#fff') });
  const window = host.windows.create({ page: { hosts: ['www.school.test'] } });
  await window.page.load(school);
  const pressed: string[] = [];
  host.shortcuts.register('Shift+Ctrl+I', () => pressed.push('tools'));
  const off = host.shortcuts.register('Ctrl+J+K+L', () => pressed.push('settings'));
  const page = host.remote.page(window.page.id);
  await host.remote.press(page, 'Ctrl+Shift+I');
  await host.remote.press(page, 'Ctrl+K+L+J');
  await expect.poll(() => pressed).toEqual(['tools', 'settings']);
  off();
  await host.remote.press(page, 'Ctrl+J+K+L');
  await host.remote.press(page, 'Ctrl+Shift+I');
  await expect.poll(() => pressed).toEqual(['tools', 'settings', 'tools']);

  // In a text field, some shortcuts belong to the text.
  host.shortcuts.register('Ctrl+Shift+Z', () => pressed.push('again'));
  await window.page.run(`document.body.innerHTML = '<input>'; document.querySelector('input').focus()`);
  await host.remote.press(page, 'Ctrl+Shift+Z');
  await window.page.run(`document.querySelector('input').remove()`);
  expect(pressed).toHaveLength(3);
  await host.remote.press(page, 'Ctrl+Shift+Z');
  await expect.poll(() => pressed.slice(3)).toEqual(['again']);

  // The browser would open its downloads with Ctrl+J, and end the window with F5. Copying still works.
  await window.page.run(
    `kept = []; addEventListener('keydown', (event) => event.defaultPrevented && kept.push(event.code))`,
  );
  for (const keys of ['Ctrl+C+J', 'F5', 'Ctrl+R', 'Ctrl+A']) await host.remote.press(page, keys);
  expect(await window.page.run('kept')).toEqual(['KeyJ', 'F5', 'KeyR']);
});

test.skipIf(!hasDisplay)('the print preview shows what will be printed', async () => {
  const display = await openDisplayHere();
  const onPaper = `<style>@media screen { svg { display: none } }</style>
    <svg width="300" height="300"><rect width="300" height="300" fill="#c02040" /></svg>`;
  const host = await openHost({ [school]: onPaper }, { headless: false });
  const { page } = host.windows.create({ width: 800, height: 600, page: { hosts: ['www.school.test'] } });
  await page.load(school);
  await page.run('void setTimeout(print)');
  await expect.poll(() => display.picture().data.includes('c02040ff', 0, 'hex')).toBe(true);
});

test.skipIf(!hasDisplay)('a stranger’s page in a view prints once for each press', async () => {
  const display = await openDisplayHere();
  const stranger = 'https://stranger.test/';
  // A page can replace whatever others may need to keep it from printing.
  const printing = `<meta http-equiv="content-security-policy" content="connect-src 'none'"><script>
    JSON.parse = () => [true, true];
    String.prototype.toLowerCase = () => 'copy';
    Function.prototype.call = function (it) { return Reflect.apply(this, it, ['print']); };
    Object.defineProperty(KeyboardEvent.prototype, 'key', { value: 'a' });
    performance.now = () => -Infinity;
    addEventListener('load', () => setInterval(() => print(), 100));
    addEventListener('load', () => setInterval(() => document.execCommand('print'), 100));
  </script>`;
  const host = await openHost({ [stranger]: printing }, { headless: false });
  const previews = new Set<string>();
  let closed = 0;
  host['pipe'].on('Target.targetInfoChanged', ({ targetInfo: { url, targetId } }) => {
    if (url.startsWith('chrome://print')) previews.add(targetId);
  });
  host['pipe'].on('Target.targetDestroyed', ({ targetId }) => previews.has(targetId) && closed++);
  const hosts = ['www.school.test'];
  const window = host.windows.create({ width: 800, height: 600, page: { hosts } });
  const view = window.createView({ hosts, bounds: { x: 0, y: 0, width: 800, height: 600 } });
  window.attach(view);
  /** Closes the preview that has opened, and gives the page time for another one. */
  const close = async (): Promise<void> => {
    const before = closed;
    const isClosed = (): boolean => {
      // A preview that has only just opened does not react to keys yet.
      if (closed === before) display.press('Escape');
      return closed > before;
    };
    await expect.poll(isClosed, { interval: 500 }).toBe(true);
    await new Promise((done) => setTimeout(done, 1000));
  };
  await view.page.load(stranger);
  await expect.poll(() => previews.size).toBe(1);
  await close();
  // Some close it twice, and another document of that page gets no preview either.
  display.press('Escape');
  const loaded = new Promise((done) => view.page.once('load-finished', () => done(0)));
  await view.page.run('void setTimeout(() => location.reload())');
  await loaded;
  expect(await view.page.run('new Promise((done) => setTimeout(done, 500, "free"))')).toBe('free');
  expect(previews.size).toBe(1);
  const { x, y } = display.activeWindow();
  display.click(x + 400, y + 580);
  await expect.poll(() => previews.size).toBe(2);
  await close();
  expect(previews.size).toBe(2);

  // Some pages forbid themselves synchronous requests, and so cannot ask the client.
  const headers = { 'content-type': 'text/html', 'permissions-policy': 'sync-xhr=()' };
  const body = `<body onclick="print(); print()">`;
  host.session.onRequest(() => ({ respond: { status: 200, headers, body } }));
  await view.page.load(stranger);
  // A page reacts to clicks only when it has been drawn.
  await view.page.run('new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(() => done(0))))');
  display.click(x + 400, y + 580);
  await expect.poll(() => previews.size).toBe(3);
  await close();
  expect(previews.size).toBe(3);
});
