import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { removeShortcuts } from './icons';

test('of all shortcuts on the desktop and in the menu only those to the client’s own document go', async () => {
  const root = await mkdtemp(join(tmpdir(), 'icons-'));
  onTestFinished(() => rm(root, { recursive: true }));
  const app = 'iglcmlihmonfbaldbnbhnmollkeajnop';
  await mkdir(join(root, 'profile/Default/Web Applications/Manifest Resources', app), { recursive: true });
  const shortcut = async (name: string, command: string) => {
    await mkdir(dirname(join(root, name)), { recursive: true });
    // In a shortcut the texts follow a header of any length.
    await writeFile(join(root, name), Buffer.concat([Buffer.from('L\0\0'), Buffer.from(command, 'utf16le')]));
  };
  await shortcut('desktop/科学.lnk', `--profile-directory=Default --app-id=${app}`);
  await shortcut('menu/Chrome 应用/科学.lnk', `--app-id=${app} --user-data-dir="C:\\小明"`);
  await shortcut('desktop/client.lnk', 'C:\\client.exe');
  await shortcut('pinned/科学.lnk', `--profile-directory=Default --app-id=${app}`);
  await shortcut('pinned/mail.lnk', 'C:\\mail.exe');
  await shortcut('menu/Chrome 应用/mail.lnk', `--app-id=${[...app].reverse().join('')}`);
  await shortcut('desktop/notes.txt', `--app-id=${app}`);
  await shortcut('desktop/kept/科学.lnk', `--app-id=${app}`);

  const [desktop, menu, pinned] = ['desktop', 'menu', 'pinned'].map((name) => join(root, name));
  await removeShortcuts(join(root, 'profile'), { desktop, menu, pinned, own: join(desktop, 'client.lnk') });
  const left = await readdir(root, { recursive: true, withFileTypes: true });
  const names = left.filter((one) => one.isFile()).map((one) => join(one.parentPath, one.name).slice(root.length + 1));
  expect(names.toSorted()).toEqual([
    'desktop/client.lnk',
    'desktop/kept/科学.lnk',
    'desktop/notes.txt',
    'menu/Chrome 应用/mail.lnk',
    'pinned/mail.lnk',
    'pinned/科学.lnk',
  ]);
  // What was pinned to the task bar stays there, and opens the client.
  expect(await readFile(join(pinned, '科学.lnk'))).toEqual(await readFile(join(desktop, 'client.lnk')));
});
