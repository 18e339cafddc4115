/*
 * Opens the client's tool windows by their keys and uses them as a tester and a developer would.
 * The first test starts the client twice with the same runtime file and data folder, so that a
 * setting saved in the first run opens the crash viewer in the second, where the crash of the
 * first is looked up. The second test starts the built program directly with Node and follows
 * several developer tools, each of which belongs to the window or view it was opened from. Tools
 * are found by a part of their address: `toolOf` waits for one, while `windowsOf` lists those open
 * at the moment and therefore is mostly polled.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import dayjs from 'dayjs';
import { expect, test, vi } from 'vitest';
import { CRASH_LOG_PATH, CRASH_PATH } from '@school/services/crashes';
import { type Client, install, startClient } from '@test/support/client';
import { homeWindow, logsOf, ownFolder, patience, schoolOfFile } from '@test/support/home';
import { Person } from '@test/support/person';
import { testFolder } from '@test/support/tracks';

vi.setConfig({ testTimeout: 120_000 });

const school = await schoolOfFile();

async function toolOf(client: Client, name: string) {
  const window = await homeWindow(client, `/${name}/`);
  return { ...window, person: new Person(client, window.pageId) };
}

const windowsOf = async (client: Client, name: string) =>
  (await client.windows()).filter(({ url }) => url.includes(name));

test('a tester turns the crash viewer on and finds the last crash in it; a quit deletes the caches', async () => {
  const [program, folder, home] = await Promise.all([install(school), testFolder(), testFolder()]);
  const file = await school.runtimeFile(folder);
  // Reads the file on each call, since the tool rewrites it while the client runs.
  const record = () => JSON.parse(readFileSync(file, 'utf8')) as object;
  const before = record();
  // Both starts get this very file, so the second finds what the tool saved during the first.
  const options = { school: { runtimeFile: async () => file }, program, env: { XDG_CONFIG_HOME: home } };
  const first = await startClient(options);
  const { pageId } = await homeWindow(first);
  await first.press(pageId, 'Ctrl+J+K+L');
  const tool = await toolOf(first, 'switchTest');
  await first.press(pageId, 'Ctrl+J+K+L');
  // A window with the tool's address that was opened in another way may not change the settings.
  // It sends its message and closes itself; the record is compared once one tool is left, which
  // also shows that pressing the keys twice opened no second one.
  const stranger = await first.do('open', { url: tool.url, script: 'builtIn' }, patience);
  await first.run(stranger.pageId, `clientMessages.send('SET_CONFIG', { appHost: 'https://elsewhere.test' }); close()`);
  await expect.poll(() => windowsOf(first, 'switchTest'), { timeout: patience }).toHaveLength(1);
  expect(record()).toEqual(before);

  await tool.person.clicks({ role: 'checkbox', name: '查看crash数据' });
  await first.do('dialog', { answer: 0 });
  await tool.person.clicks('全部保存');
  await first.waitFor(async () => JSON.stringify(await first.do('dialogs')).includes('配置已保存'));
  expect(record()).toMatchObject({ ...before, crashView: 1, opendev: 0 });
  // The joined names show that the earlier keys keep their order and have no new key between them.
  expect(Object.keys(record()).join()).toContain(Object.keys(before).join());

  // When its page crashes, the tool's window is closed, since it would have no close button.
  await first.do('crash', { page: tool.pageId });
  await expect.poll(() => windowsOf(first, 'switchTest'), { timeout: patience }).toEqual([]);

  await first.do('crash', { page: pageId });
  expect(String((await school.waitFor(CRASH_PATH, patience)).body)).toMatch(/_BeforeClass\r\n/);
  // The report has to be sent before the client is stopped, so that the next run does not find it
  // still waiting.
  await first.waitFor(() => !readdirSync(ownFolder(first), { recursive: true }).join().includes('unsent'));
  await first.kill('SIGTERM');
  // Crash reports belong in the client's own folder, not in the user's configuration folder.
  expect(readdirSync(home, { recursive: true }).join()).not.toContain('Crash Reports');

  const next = await startClient({ ...options, dataDir: first.dataDir });
  const viewer = await toolOf(next, 'crashData');
  await viewer.person.sees('选择日期：');
  const today = dayjs().format('YYYY-MM-DD');
  // Setting a value by code raises no event, so the page would not notice the date without the one
  // sent here.
  await next.run(
    viewer.pageId,
    `Object.assign(document.querySelector('input'), { value: '${today}' }).dispatchEvent(new Event('input'))`,
  );
  await viewer.person.clicks('查询');
  await viewer.person.sees('UV:1');
  expect(await viewer.person.reads()).toMatch(new RegExp(`1\\.0\\.0\\s+0\\s+[1-9]\\s+${today}`));
  // The service gets the date without dashes: 2024-03-07 becomes 20240307.
  expect((await school.waitFor(CRASH_LOG_PATH)).query.log_date).toBe(today.replaceAll('-', ''));

  await homeWindow(next);
  // Matches folders named `Cache` or `Code Cache`, also with `.old`, but not `GPUCache`, since a
  // slash has to stand before the name.
  const caches = () =>
    readdirSync(ownFolder(next), { recursive: true, encoding: 'utf8' }).filter((path) =>
      /\/(Code )?Cache(\.old)?$/.test(path),
    );
  // Without this, the empty list after the quit would prove nothing.
  expect(caches()).not.toEqual([]);
  await next.kill('SIGTERM');
  await expect.poll(caches, { timeout: patience }).toEqual([]);
  // What the pages have stored has to outlive the deletion of the caches.
  expect(existsSync(join(ownFolder(next), 'browser/Default/Storage'))).toBe(true);
});

test('in a client started through the hooks, the developer tool inspects a room and closes with it', async () => {
  const client = await startClient({
    school,
    program: { exe: process.execPath, main: resolve('dist/client/src/app/index.js') },
    env: { KRV_CONFIG_MODE: 'core' },
  });
  const home = await homeWindow(client);
  // The marks have to appear in this order, each of the last two on a line of its own.
  await client.waitFor(() => /triggerHook = setup.*^appReady$.*^indexLaunched$/ms.test(client.output));
  await client.waitFor(() => logsOf(client).includes('开发环境不启用配置工具'));
  await client.press(home.pageId, 'Ctrl+Shift+Z');
  const earlier = await toolOf(client, 'debugTools');
  await earlier.person.sees(home.url);
  // The tool covers the right edge of the home window: with x at 100 and a width of 1200, it
  // begins at 1000.
  const place = { x: home.bounds.x + home.bounds.width - 300, y: home.bounds.y, width: 300 };
  // The browser's window was the launch window before, and takes its new place a moment later.
  await expect.poll(async () => (await windowsOf(client, 'debugTools'))[0].bounds).toMatchObject(place);

  // A class can be opened while several tools are open.
  await client.press(home.pageId, 'Ctrl+Shift+Z');
  const other = await client.waitFor(async () => (await windowsOf(client, 'debugTools'))[1]);
  const enter = school.url('course', '/classroom/room?lessonId=1&courseId=1');
  await client.run(home.pageId, `KCefClient.invokeMethod('GoClassRoom', ${JSON.stringify(JSON.stringify({ enter }))})`);
  const room = await homeWindow(client, '/classroom/');
  // Closes the second tool, so that the next one opened is again at index 1 of the list.
  await client.run(other.pageId, 'close()');
  await expect.poll(() => windowsOf(client, 'debugTools'), { timeout: patience }).toHaveLength(1);
  // A game has keys of its own, and keeps them.
  const ownKeys = '<script>document.onkeydown = ({ code }) => (document.title = code)</script>';
  school.answer({ path: '/classroom/view' }, { body: `<!doctype html>${ownKeys}` });
  const url = school.url('course', '/classroom/view?name=chat');
  const view = { name: 'chat', url, bounding: { x: 0, y: 0, width: 200, height: 200 } };
  await client.run(room.pageId, `ZI2Dodeve.bvManager.createBrowserView(${JSON.stringify(view)})`);
  const chat = await client.waitFor(async () =>
    (await client.windows()).flatMap(({ views }) => views).find(({ url }) => url.includes('name=chat')),
  );
  // Keys go to the view that has the focus. The click is repeated until the view has it and its
  // bridge knows the view's name.
  await client.waitFor(async () => {
    await client.click(room.id, 100, 100);
    return client.run(chat.pageId, 'Boolean(ZI2Dodeve.__browserViewName__) && document.hasFocus()');
  });
  // Typing capital letters does not open the tool.
  for (const field of ['<input>', '<textarea></textarea>', '<p contenteditable>字</p>']) {
    await client.run(chat.pageId, `document.body.innerHTML = '${field}'; document.body.firstChild.focus()`);
    await client.press(chat.pageId, 'Shift+Z+B');
  }
  // With the fields gone, the same keys are no longer text input and may open the tool.
  await client.run(chat.pageId, 'document.body.replaceChildren()');
  await client.press(chat.pageId, 'Shift+B');
  // The page's own handler has set the title, so the key reached the page although it also opened
  // the tool.
  expect(await client.run(chat.pageId, 'document.title')).toBe('KeyB');
  const tool = await client.waitFor(async () => (await windowsOf(client, 'debugTools'))[1]);
  await client.run(earlier.pageId, 'close()');
  // Had typing in one of the fields opened a tool, more than one would be left here.
  await expect.poll(() => windowsOf(client, 'debugTools'), { timeout: patience }).toHaveLength(1);
  const person = new Person(client, tool.pageId);
  await person.sees('name：chat');
  // The tool asks for the window and its views at the same time.
  await expect.poll(person.reads).toMatch(new RegExp(`ID: ${room.pageId}\\s+PID: [1-9]`));
  await person.clicks('打开 runtime.json 文件');
  await client.waitFor(async () => (await client.asked()).some(({ value }) => value.endsWith('runtime.json')));

  const trace = await client.do('run', { page: tool.pageId, code: 'JSBridge.startTrace()' }, patience);
  expect(readFileSync(trace as string, 'utf8')).toMatch(/^\{"traceEvents":\[\s*\{[^]*\}\s*$/);
  // The remaining tool was opened from a view of this room, so it has to close with the room.
  await client.do('close', { window: room.id });
  await expect.poll(() => windowsOf(client, 'debugTools'), { timeout: patience }).toEqual([]);
});
