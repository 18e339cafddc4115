// Pages try to do harm here. Node.js, the client, the home folder and the folder above them are all copies, so that
// nothing else is harmed if the client does not stop them.
import { existsSync } from 'node:fs';
import { copyFile, mkdir, readdir, realpath, symlink } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { expect, test, vi } from 'vitest';
import { type ClientOptions, install, startClient } from '@test/support/client';
import { clientPath } from '@test/support/clientSystem';
import { homeWindow, schoolOfFile } from '@test/support/home';
import { testFolder } from '@test/support/tracks';
import { isWindows, windowsNode } from '@test/support/windows/client';

vi.setConfig({ testTimeout: 180_000 });

const school = await schoolOfFile();
/**
 * ask turns the callback style of the page API into a promise, and puts the fields of data beside
 * the code. An answer without a code therefore equals its data alone, such as { result: 'file' }.
 */
const body = `<!doctype html><meta charset="utf-8"><title>Home</title><p>Lessons</p>
<script>
  const files = new KCefClient.FileManager();
  window.ask = (name, options) => new Promise((done) => files[name](options, ({ code, data }) => done({ code, ...data })));
</script>`;
school.answer({ path: '/home' }, { body });

/**
 * The returned function runs ask in the home page. JSON.stringify keeps the backslashes of Windows
 * paths intact inside the code that is sent, whereas the name goes in as it is and must not
 * contain quotes.
 */
async function start(options: Omit<ClientOptions, 'school'> = {}) {
  const client = await startClient({ school, ...options });
  const { pageId } = await homeWindow(client);
  return (name: string, given: object = {}): Promise<unknown> =>
    client.run(pageId, `ask('${name}', ${JSON.stringify(given)})`);
}

test('a client that is run from its build works in the folder of that build', async () => {
  const ask = await start();
  expect(await ask('getPCPathConfig')).toMatchObject({ APP_EXE_ROOT_PATH: clientPath(await realpath('dist/client')) });
  expect(await ask('exists', { path: 'src/index/main.js' })).toEqual({ result: 'file' });
});

test('no page can empty or delete an installed client, its home folder, or the Node.js that it uses', async () => {
  // Paths are compared as text further down, so a link in the path of the test folder has to be
  // resolved first.
  const sandbox = await realpath(await testFolder());
  const runtime = isWindows ? windowsNode : process.execPath;
  const [dataDir, exe] = ['users/pupil', `usr/bin/${basename(runtime)}`].map((name) => join(sandbox, name));
  // copyFile creates no folders, so the one for the runtime must be there before the copy starts.
  for (const folder of [dataDir, dirname(exe)]) await mkdir(folder, { recursive: true });
  const [{ folder: own, main }] = await Promise.all([install(school, join(sandbox, 'opt')), copyFile(runtime, exe)]);
  await symlink(own, join(sandbox, 'link'));
  const ask = await start({ program: { exe, main }, dataDir });

  // These checks make sure where relative paths lead, before any are tried.
  const starter = isWindows ? 'korvani.cmd' : 'korvani';
  const paths = { APP_EXE_ROOT_PATH: clientPath(own), APP_EXE_PATH: clientPath(join(own, starter)) };
  expect(await ask('getPCPathConfig')).toMatchObject(paths);
  // Two steps up lead to the sandbox, so '..' in the list below means a folder of copies and not a
  // real one.
  expect(await ask('exists', { path: `../../opt/${basename(own)}/resources/app` })).toEqual({ result: 'dir' });

  // The first four and 'missing/..' are all spellings of the starting folder itself, '..' is its
  // parent, and the last two lie inside the client.
  const relative = ['', ' ', '.', './', '..', 'missing/..', 'resources', 'resources/app/static'];
  const folders = [dirname(main), dirname(exe), dataDir, dirname(dataDir), `${sandbox}/link/`].map(clientPath);
  // The same folder is also tried as a file: address. Its format follows the system of the client,
  // which the option states explicitly.
  const absolute = [...folders, pathToFileURL(clientPath(sandbox), { windows: isWindows }).href];
  for (const path of [...relative, ...absolute]) {
    const answers = [await ask('createDir', { path, config: { empty: true } }), await ask('deleteFile', { path })];
    // The path stands on both sides so that a failure names the one that got through.
    expect([path, answers]).toMatchObject([path, [{ result: false }, { result: false }]]);
  }
  for (const path of ['', ' ']) {
    expect(await ask('createDir', { path })).toMatchObject({ result: false });
    expect(await ask('writeFile', { path, content: 'a' })).toMatchObject({ result: false });
    expect(await ask('listDir', { path })).toEqual({ code: 500 });
    expect(await ask('checkDiskSpace', { path })).toEqual({ code: 500, freeSpace: 0 });
  }
  // The filter keeps what is missing, so a failure lists the lost files.
  expect([exe, main, join(dataDir, 'appData/korvani/config.json')].filter((file) => !existsSync(file))).toEqual([]);
  // An exact list also shows that the calls with blank paths left nothing new in the folder.
  expect((await readdir(own)).sort()).toEqual(['bin', starter, 'licences', 'resources']);
});
