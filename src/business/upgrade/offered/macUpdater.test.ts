import { execFileSync } from 'node:child_process';
import { chmodSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished } from 'vitest';
import { notOnWindows } from '@test/support/systems';
import { INSTALL } from './macUpdater';

/** What these programs of macOS do here. The disk image is a folder. */
const programs = {
  hdiutil: '[ "$1" != attach ] || cp -r "$6"/. "$5"',
  ditto: 'cp -r "$1" "$2" && [ -e "$2/whole" ]',
  open: 'cat "$1/version"',
};

notOnWindows.each([
  ['whole', 'new'],
  ['torn', 'old'],
])('after the copy of a %s client the %s one starts', (state, version) => {
  const folder = mkdtempSync(join(tmpdir(), 'mac-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const put = (path: string, text: string): void => {
    mkdirSync(join(folder, path, '..'), { recursive: true });
    writeFileSync(join(folder, path), text);
  };
  for (const [name, script] of Object.entries(programs)) {
    put(`bin/${name}`, `#!/bin/sh\n${script}\n`);
    chmodSync(join(folder, 'bin', name), 0o755);
  }
  put('image/Any Name.app/version', 'new');
  put(`image/Any Name.app/${state}`, '');
  put('apps/My Client.app/version', 'old');

  const gone = '999999999';
  const args = ['-c', INSTALL, 'sh', gone, join(folder, 'image'), join(folder, 'apps/My Client.app')];
  const env = { ...process.env, TMPDIR: folder, PATH: `${join(folder, 'bin')}:${process.env.PATH}` };
  expect(execFileSync('/bin/sh', args, { env, stdio: ['ignore', 'pipe', 'ignore'] }).toString()).toBe(version);
  expect(readdirSync(join(folder, 'apps'))).toEqual(['My Client.app']);
  expect(readFileSync(join(folder, 'apps/My Client.app/version'), 'utf8')).toBe(version);
});
