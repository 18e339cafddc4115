// Built-in pages that the client does not show yet, in a window that answers them as they expect.
import { readFileSync } from 'node:fs';
import { resolve } from 'node:path';
import { expect, test, vi } from 'vitest';
import type { HostPage } from '@/shell';
import { openHost } from '@test/support/host';

vi.setConfig({ testTimeout: 180_000 });

/**
 * The path is relative to the working directory, and the build has to exist before these tests
 * run.
 */
const built = resolve('dist/client');

async function openPage(name: string) {
  const host = await openHost();
  host.session.serveFolder(`${built}/static`, 'static');
  const source = readFileSync(`${built}/src/hybrid/preloadEntry/v1/builtIn.js`, 'utf8');
  const values = { appConfig: { appTitle: '柯瓦尼网校' } };
  const { page } = host.windows.create({
    width: 1070,
    height: 680,
    page: { hosts: ['client.invalid'], scripts: [{ name: 'builtIn', source }], values },
  });
  // A message that comes before this call is missed, so the tests call it before the click and
  // await the promise afterwards.
  const heard = (channel: string) => new Promise<void>((done) => void host.messages.on(channel, () => done()));
  await page.loadFile(`${built}/static/${name}/index.html`);
  return { page, heard };
}

const click = (page: HostPage, id: string) =>
  page.run(`document.getElementById('${id}').click()`, { userGesture: true });

/** The text of the page, and how much of its bar is filled. */
const shown = (page: HostPage) =>
  page.run(`[document.querySelector('main').innerText.trim(), document.getElementById('filled').style.width]`);

test('the page for missing pages asks for a restart', async () => {
  const { page, heard } = await openPage('errorTips');
  await expect.poll(() => page.run('document.getElementById("logo").hidden')).toBe(false);
  const restart = heard('APP_RELAUNCH');
  await click(page, 'restart');
  await restart;
});

test('the page for damaged files shows the progress of their repair', async () => {
  const { page, heard } = await openPage('fileRestore');
  await expect.poll(() => page.title()).toBe('柯瓦尼网校');
  // The browser offers elements with an id as global variables. An image has a natural width once
  // it has loaded.
  await expect.poll(() => page.run('logo.naturalWidth > 0 && tip.naturalWidth > 0')).toBe(true);
  // Before the first message the sentence has no number, and the bar has no width.
  expect(await shown(page)).toEqual(['需要更新个文件，系统正在为你自动更新中，请稍后！', '']);

  page.send('getFileNum', 4);
  // The name contains a '<', so it appears in full only if the page inserts it as text and not as
  // markup.
  page.send('getFiletName', 'a<b>.dll');
  const line = '需要更新4个文件，系统正在为你自动更新中，请稍后！';
  await expect.poll(() => shown(page)).toEqual([`${line}\n\n正在获取：a<b>.dll`, '']);
  // num counts from 0, but the page counts from 1: file 0 of 4 is shown as the first one, and the
  // bar is at (0 + 1) / 4 = 25%.
  page.send('getFileDownloadList', { num: 0, fileName: 'a.dll' });
  await expect.poll(() => shown(page)).toEqual([`${line}\n\n正在为你更新：第1个文件，a.dll`, '25%']);

  page.send('downloadFinish');
  // The bar stays where the last file left it, since this message changes just the text.
  await expect.poll(() => shown(page)).toEqual(['更新完成，点击重新启动Korvani', '25%']);
  const finished = heard('fileRestoreFinish');
  await click(page, 'restart');
  await finished;
});
