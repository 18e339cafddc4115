/*
 * Checks what the page API for files does on the real disk, and that a frame from another host
 * gets none of it. The school serves a home page made for this test, which lists the name of each
 * answer on the channel and embeds the stranger's frame. The test calls file methods through
 * `ask`, compares the results with the disk, and at the end reads what the frame has found and
 * which answers the home page has heard.
 */
import { mkdir, readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { School } from '@school/server';
import { startClient } from '@test/support/client';
import { clientPath } from '@test/support/clientSystem';
import { homeWindow } from '@test/support/home';
import { startTrialSchool } from '@test/support/trial/school';

vi.setConfig({ testTimeout: 180_000 });

let school: School;
beforeAll(async () => {
  school = await startTrialSchool();
});
afterAll(() => school.close());

/** The home page gets all answers, even if another page has asked, so it can list them. */
const homePage = (frame: string): string => `<!doctype html><meta charset="utf-8"><title>Home</title><p>Lessons</p>
<script>
  window.answers = [];
  KCefClient.invokeEmitOn.on('FileManagerChannel', (answer) => answers.push(answer.name));
  const files = new KCefClient.FileManager();
  window.ask = (name, options) => new Promise((done) => files[name](options, ({ code, data }) => done({ code, data })));
  window.addEventListener('message', ({ data }) => (window.told = data));
</script>
<iframe src="${frame}"></iframe>`;

/** Tries all ways in which a page of the school reaches the client. */
const stranger = `<!doctype html><script>
  const found = ['KCefClient', 'ZI2Dodeve', 'client'].filter((name) => name in window);
  for (const name of found) window[name].invokeEmitOn?.emit('FileManagerChannel', {}, 'mainProcess');
  parent.postMessage({ found }, '*');
</script>`;

test('the home page reaches files, folders and lessons, and a frame of a stranger does not', async () => {
  school.answer('/stranger', { body: stranger });
  // Both answers are set before the client starts, because it loads the home page right away. The
  // frame comes from the host `elsewhere`.
  school.answer({ path: '/home' }, { body: homePage(school.url('elsewhere', '/stranger')) });
  const client = await startClient({ school });
  const home = await homeWindow(client);
  const run = (code: string): Promise<unknown> => client.run(home.pageId, code);
  const ask = (name: string, options: object): Promise<unknown> => run(`ask('${name}', ${JSON.stringify(options)})`);

  const folder = join(client.dataDir, '课件');
  const file = join(folder, 'a/1.txt');
  const path = clientPath(file);
  const root = clientPath(folder);
  expect(await ask('writeFile', { path, content: '内容' })).toEqual({ data: { result: true, message: '' } });
  expect(await readFile(file, 'utf8')).toBe('内容');
  expect(await ask('readFile', { path })).toEqual({ data: { status: 0, message: '', content: '内容' } });
  // The folder has the size of its contents: two characters of three bytes each in UTF-8 make 6.
  const listed = { name: 'a', type: 'dir', size: 6, path: './a' };
  expect(await ask('listDir', { path: root })).toEqual({ data: [listed] });
  const { data } = (await ask('checkDiskSpace', { path: root })) as { data: { freeSpace: number } };
  expect(data.freeSpace).toBeGreaterThan(0);
  expect(await ask('setDir', { type: 'screenShot', path: root })).toEqual({ code: 200, data: {} });
  // The folder was set without a slash at the end and comes back with one.
  expect(await ask('getDir', { type: 'screenShot' })).toEqual({ code: 200, data: { path: `${root}/` } });

  // Keyed by pupil and then by lesson, so lesson 1 of pupil 7 belongs to the folder `video/7_1`.
  // List and folders must both be there before `removeLecture` is called.
  const lessons = { 7: { 1: { id: 1 }, 2: { id: 2 } } };
  await client.do('store', { set: { cacheVideo: root, OFFLINE_CACHE_DATA: lessons } });
  await Promise.all(['7_1', '7_2'].map((name) => mkdir(join(folder, 'video', name), { recursive: true })));
  expect(await ask('removeLecture', { uid: 7, fileList: [1] })).toEqual({ code: 200, data: [1] });
  expect(await readdir(join(folder, 'video'))).toEqual(['7_2']);

  // Of several calls at the same time, each gets its own answer.
  const both = `Promise.all(['a', 'b'].map((name) => ask('exists', { path: ${JSON.stringify(`${root}/`)} + name })))`;
  // Answers arrive on a channel that all calls share. `a` is a folder and `b` does not exist, so
  // swapped answers would show.
  expect(await run(both)).toEqual([{ data: { result: 'dir' } }, { data: { result: false } }]);
  // Waits for the frame's message. An empty list means that none of the three names exists in its
  // window.
  expect(await client.waitFor(() => run('window.told'))).toEqual({ found: [] });
  const asked = 'writeFile readFile listDir checkDiskSpace setDir getDir removeLecture exists exists';
  // One answer for each call, in the order of the calls. An extra or repeated one would change the
  // text.
  expect(await run('answers.join(" ")')).toBe(asked);
});
