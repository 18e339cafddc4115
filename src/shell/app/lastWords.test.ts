import { chmodSync, existsSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, vi } from 'vitest';
import { onLinux } from '@test/support/systems';
import { showLastWords } from './lastWords';

const inChinese = 'UTF-8\n--error --no-markup --title=网校 --text=磁盘已满\n';
const inEnglish = 'UTF-8\n-center -xrm *international: true -title 网校 -file -\nThe disk is full';

onLinux.each([
  ['zenity', 'C', inChinese],
  ['zenity', 'zh_CN.of-nowhere', inChinese],
  ['xmessage', 'zh_CN.UTF-8', inEnglish],
])('%s shows the last words in the locale %s', async (name, locale, words) => {
  const folder = mkdtempSync(join(tmpdir(), 'words-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  onTestFinished(() => void vi.unstubAllEnvs());
  // The real programs refuse arguments that are no text in their locale.
  const [program, shown] = [join(folder, name), join(folder, 'shown')];
  const input = name === 'xmessage' ? 'cat' : ':';
  writeFileSync(
    program,
    `#!/bin/sh\n(locale charmap; echo "$@"; ${input}) > "${shown}.new"; mv "${shown}.new" "${shown}"\n`,
  );
  chmodSync(program, 0o755);
  // No other program that could show them may be found.
  for (const tool of ['sh', 'locale', 'fold', 'cat', 'mv']) symlinkSync(`/usr/bin/${tool}`, join(folder, tool));
  vi.stubEnv('PATH', folder);
  vi.stubEnv('LC_ALL', locale);
  showLastWords('网校', '磁盘已满', 'The disk is full');
  await expect.poll(() => existsSync(shown)).toBe(true);
  expect(readFileSync(shown, 'utf8')).toBe(words);
});
