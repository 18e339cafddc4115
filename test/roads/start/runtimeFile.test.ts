import { execFile } from 'node:child_process';
import { readdir, writeFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { expect, test } from 'vitest';
import { hasDisplay, openDisplay } from '@test/support/display';
import { testFolder } from '@test/support/tracks';

const main = resolve('dist/client/src/index/main.js');

test.each([
  { file: 'missing', content: null, reason: /^Runtime file .*runtime\.json is missing\n$/ },
  { file: 'empty', content: '', reason: /^Runtime file .*runtime\.json is not valid JSON: .*\n$/ },
  { file: 'cut off', content: '{"appName": "korv', reason: /^Runtime file .*runtime\.json is not valid JSON: .*\n$/ },
  { file: 'without a name', content: '{"appTitle": "x"}', reason: /^Runtime file .*runtime\.json has no "appName"\n$/ },
  {
    file: 'for a school out in the network, which it trusts by a certificate',
    content: JSON.stringify({ appName: 'korv', trust: ['school.pem'], resolve: { '*.korvani.test': '10.0.0.7' } }),
    reason: /^"trust" serves .* this machine only, and "\*\.korvani\.test" leads elsewhere: install .*\n$/,
  },
  {
    file: 'for a school that it trusts by a certificate, and whose names the network looks up',
    content: JSON.stringify({ appName: 'korv', appHost: 'https://www.korvani.test', trust: ['school.pem'] }),
    reason: /^"trust" serves .* this machine only, and "www\.korvani\.test" leads elsewhere: install .*\n$/,
  },
  {
    file: 'for a school on this machine at one port, which the network looks up for all others',
    content: JSON.stringify({
      appName: 'korv',
      appHost: 'https://www.korv.test',
      trust: ['school.pem'],
      resolve: { 'www.korv.test:443': '127.0.0.1:8443' },
    }),
    reason: /^"trust" serves .* this machine only, and "www\.korv\.test" leads elsewhere: install .*\n$/,
  },
  {
    file: 'for a school on this machine, some of whose services lie elsewhere because it does not name them',
    content: JSON.stringify({
      appName: 'korv',
      appHost: 'https://www.korv.test',
      coreDomain: ['https://korv.test'],
      trust: ['school.pem'],
      resolve: { '*korv.test': '127.0.0.1' },
    }),
    reason: /^"trust" serves .* this machine only, and "www\.korvani\.test" leads elsewhere: install .*\n$/,
  },
])('with a runtime file that is $file, the client prints one line and does not start', async ({ content, reason }) => {
  const folder = await testFolder();
  const file = join(folder, 'runtime.json');
  if (content !== null) await writeFile(file, content);
  const data = join(folder, 'data');
  const end = await new Promise<{ code: unknown; stdout: string; stderr: string }>((done) => {
    execFile(
      process.execPath,
      [main, '--headless', '--runtime', file, '--data', data],
      { env: { ...process.env, KRV_CONFIG_MODE: 'core' } },
      (error, stdout, stderr) => done({ code: error?.code, stdout, stderr }),
    );
  });
  expect(end).toMatchObject({ code: 1, stdout: '' });
  expect(end.stderr).toMatch(reason);
  // Nothing was started, so there is no data folder.
  await expect(readdir(data)).rejects.toThrow('ENOENT');
});

test.skipIf(!hasDisplay)(
  'the screen shows why a client does not start whose runtime file is full of zeros',
  async () => {
    const display = await openDisplay();
    const file = join(await testFolder(), 'runtime.json');
    await writeFile(file, Buffer.alloc(500));
    execFile(process.execPath, [main, '--runtime', file], {
      env: { ...process.env, KRV_CONFIG_MODE: 'core', DISPLAY: display.name },
    });
    await expect.poll(() => display.listed()).toHaveLength(1);
  },
);
