import { exec, execFile } from 'node:child_process';
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { expect, onTestFinished } from 'vitest';
import { notOnWindows, onLinux } from '@test/support/systems';
import type { HostApp } from '../types';
import { desktopEntry, register } from './registration';

notOnWindows('an entry of the menu starts the client in whatever folder it lies', async () => {
  const root = await mkdtemp(join(tmpdir(), 'menu-'));
  onTestFinished(() => rm(root, { recursive: true }));
  const program = join(root, '小明 100%u $HOME "a\\`b', 'client');
  await mkdir(join(program, '..'));
  await writeFile(program, '#!/bin/sh\necho "$@"', { mode: 0o755 });
  const entry = desktopEntry({ name: 'school', headless: false, packaged: true }, [program, '--'], 'school');

  // Desktops read the command like this: first the file's own escapes, then the fields, then the quotes of a shell.
  const [, text] = /^Exec=(.*)$/m.exec(entry)!;
  const command = text.replaceAll('\\\\', '\\').replace(/%(.)/g, (_, field) => (field === 'u' ? 'school://x' : '%'));
  expect((await promisify(exec)(command)).stdout).toBe('-- school://x\n');
});

onLinux('an opener that knows no quotes starts the client, too', async () => {
  const root = await mkdtemp(join(tmpdir(), 'menu-'));
  onTestFinished(() => rm(root, { recursive: true }));
  const program = join(root, "小明's 100% $HOME", '小星 Star');
  await mkdir(join(program, '..'));
  await writeFile(program, '#!/bin/sh\necho "$@"', { mode: 0o755 });
  const settings = { name: '小星 Star', headless: false, packaged: true, dataDir: root };
  await register({ settings, path: () => root } as unknown as HostApp, [program, 'a b', '--'], 'school');

  const entry = await readFile(join(root, 'applications/小星 Star.desktop'), 'utf8');
  const [command, ...args] = /^Exec=(.*) %u$/m.exec(entry)![1].split(' ');
  expect((await promisify(execFile)(command, [...args, 'school://x y'])).stdout).toBe('a b -- school://x y\n');
  expect(entry).toContain(`\nTryExec=${program}\n`);
});
