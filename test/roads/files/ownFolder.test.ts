// Pages try to do harm here. Runtime, client, home and the folder above them are all throw-away copies, so that a
// broken guard harms nothing else.
import { existsSync } from 'node:fs';
import { copyFile, mkdir, readdir, realpath, symlink } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { type ClientOptions, install, startClient } from '@test/support/client';
import { homeWindow, schoolOfFile } from '@test/support/home';
import { testFolder } from '@test/support/tracks';

vi.setConfig({ testTimeout: 180_000 });

const school = await schoolOfFile();
const body = `<!doctype html><meta charset="utf-8"><title>Home</title><p>Lessons</p>
<script>
  const files = new KCefClient.FileManager();
  window.ask = (name, options) => new Promise((done) => files[name](options, ({ code, data }) => done({ code, ...data })));
</script>`;
school.answer({ path: '/home' }, { body });

async function start(options: Omit<ClientOptions, 'school'> = {}) {
  const client = await startClient({ school, ...options });
  const { pageId } = await homeWindow(client);
  return (name: string, given: object = {}): Promise<unknown> =>
    client.run(pageId, `ask('${name}', ${JSON.stringify(given)})`);
}

test('a client that is run from its build works in the folder of that build', async () => {
  const ask = await start();
  expect(await ask('getPCPathConfig')).toMatchObject({ APP_EXE_ROOT_PATH: await realpath('dist/client') });
  expect(await ask('exists', { path: 'src/index/main.js' })).toEqual({ result: 'file' });
});

test('no page empties or deletes an installed client, its home, or the runtime that it borrows', async () => {
  const sandbox = await realpath(await testFolder());
  const [dataDir, exe] = ['users/pupil', 'usr/bin/node'].map((name) => join(sandbox, name));
  for (const folder of [dataDir, dirname(exe)]) await mkdir(folder, { recursive: true });
  const [{ folder: own, main }] = await Promise.all([
    install(school, join(sandbox, 'opt')),
    copyFile(process.execPath, exe),
  ]);
  await symlink(own, join(sandbox, 'link'));
  const ask = await start({ program: { exe, main }, dataDir });

  // Relative paths are tried only once it is certain where they lead.
  expect(await ask('getPCPathConfig')).toMatchObject({ APP_EXE_ROOT_PATH: own, APP_EXE_PATH: join(own, 'korvani') });
  expect(await ask('exists', { path: `../../opt/${basename(own)}/resources/app` })).toEqual({ result: 'dir' });

  const relative = ['', ' ', '.', './', '..', 'missing/..', 'resources', 'resources/app/static'];
  const absolute = [dirname(main), dirname(exe), dataDir, dirname(dataDir), `${sandbox}/link/`, `file://${sandbox}`];
  for (const path of [...relative, ...absolute]) {
    const answers = [await ask('createDir', { path, config: { empty: true } }), await ask('deleteFile', { path })];
    expect([path, answers]).toMatchObject([path, [{ result: false }, { result: false }]]);
  }
  for (const path of ['', ' ']) {
    expect(await ask('createDir', { path })).toMatchObject({ result: false });
    expect(await ask('writeFile', { path, content: 'a' })).toMatchObject({ result: false });
    expect(await ask('listDir', { path })).toEqual({ code: 500 });
    expect(await ask('checkDiskSpace', { path })).toEqual({ code: 500, freeSpace: 0 });
  }
  expect([exe, main, join(dataDir, 'appData/korvani/config.json')].filter((file) => !existsSync(file))).toEqual([]);
  expect((await readdir(own)).sort()).toEqual(['bin', 'korvani', 'resources']);
});
