import { readFile } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { openHost } from '@test/support/host';

test('pages with the small bootstrap script only get the configuration', async () => {
  const host = await openHost();
  const source = await readFile('dist/client/src/hybrid/preloadEntry/v1/other.js', 'utf8');
  const appConfig = { appName: 'korvani' };
  const page = { hosts: ['www.korvani.test'], scripts: [{ name: 'other', source }], values: { appConfig } };
  const window = host.windows.create({ page });
  await window.page.load('https://www.korvani.test/');
  expect(await window.page.run('[ZI2Dodeve, typeof KCefClient]')).toEqual([{ appConfig }, 'undefined']);
});
