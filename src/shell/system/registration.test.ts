import { exec } from 'node:child_process';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { expect, onTestFinished, test } from 'vitest';
import { desktopEntry } from './registration';

test.skipIf(process.platform === 'win32')(
  'an entry of the menu starts the client in whatever folder it lies',
  async () => {
    const root = await mkdtemp(join(tmpdir(), 'menu-'));
    onTestFinished(() => rm(root, { recursive: true }));
    const program = join(root, '小明 100%u $HOME "a\\`b', 'client');
    await mkdir(join(program, '..'));
    await writeFile(program, '#!/bin/sh\necho "$@"', { mode: 0o755 });
    const entry = desktopEntry({ name: 'school', headless: false, packaged: true }, [program, '--'], 'school');

    // As desktops read it: first the file's own marks, then the fields, then a shell's quotes.
    const [, text] = /^Exec=(.*)$/m.exec(entry)!;
    const command = text.replaceAll('\\\\', '\\').replace(/%(.)/g, (_, field) => (field === 'u' ? 'school://x' : '%'));
    expect((await promisify(exec)(command)).stdout).toBe('-- school://x\n');
  },
);
