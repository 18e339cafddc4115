import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { clientPath, fileAddress } from '@test/support/clientSystem';
import { localFolder, schoolOfFile } from '@test/support/home';
import { openRoom } from './openRoom';

vi.setConfig({ testTimeout: 180_000 });

const school = await schoolOfFile();

test('a view can show course-ware from the disk, but no other files', async () => {
  const { client, run, view } = await openRoom(school);
  async function unpack(way: string): Promise<string> {
    const folder = join(localFolder(client), way);
    await mkdir(folder, { recursive: true });
    await writeFile(join(folder, 'index.html'), '<script type="module" src="main.js"></script>');
    await writeFile(join(folder, 'main.js'), `document.title = ${JSON.stringify(way)}`);
    return clientPath(join(folder, 'index.html'));
  }
  const ask = (call: string, options: object): Promise<unknown> =>
    run(`ZI2Dodeve.bvManager.${call}(${JSON.stringify(options)}).then(({ errNo }) => errNo)`);

  const folders = ['Temp/lecture/7/81_课件 #1', 'Temp/Courseware/app/a', 'Temp/Code/scratchEditor', 'Temp/Cocos/b'];
  for (const [index, name] of folders.entries()) {
    const path = await unpack(name);
    const page = await view({ name, url: index % 2 ? fileAddress(path) : path });
    expect(await client.run(page, 'document.title')).toBe(name);
  }

  const beside = await unpack('Temp/download');
  const climbing = `${clientPath(localFolder(client))}/Temp/lecture/../download/index.html`;
  for (const url of [beside, fileAddress(beside), climbing, await unpack('Temp/lectures')]) {
    expect(await ask('createBrowserView', { name: 'other', url })).toBe(1);
    expect(await ask('updateBrowserView', { name: folders[0], url })).toBe(1);
  }
  const views = (await client.windows()).flatMap((window) => window.views);
  expect(views.map(({ title }) => title)).toEqual(folders);
});
