import { chmodSync, existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { showLastWords } from './lastWords';

test.runIf(process.platform === 'linux').each(['C', 'zh_CN.of-nowhere'])(
  'the last words are Chinese in the locale %s, too',
  async (locale) => {
    const folder = mkdtempSync(join(tmpdir(), 'words-'));
    onTestFinished(() => rmSync(folder, { recursive: true }));
    onTestFinished(() => void vi.unstubAllEnvs());
    // The real program refuses arguments that are no text in its locale.
    const [program, shown] = [join(folder, 'zenity'), join(folder, 'shown')];
    writeFileSync(program, `#!/bin/sh\n(locale charmap; echo "$@") > "${shown}.new"; mv "${shown}.new" "${shown}"\n`);
    chmodSync(program, 0o755);
    vi.stubEnv('PATH', `${folder}${delimiter}${process.env.PATH}`);
    vi.stubEnv('LC_ALL', locale);
    showLastWords('网校', '磁盘已满');
    await expect.poll(() => existsSync(shown)).toBe(true);
    expect(readFileSync(shown, 'utf8')).toBe('UTF-8\n--error --no-markup --title=网校 --text=磁盘已满\n');
  },
);
