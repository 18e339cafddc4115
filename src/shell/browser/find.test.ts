import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { browserVersion } from './find';

test('the client starts also where the browser’s version cannot be noted', () => {
  const folder = mkdtempSync(join(tmpdir(), 'browser-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const browser = join(folder, 'chromium');
  writeFileSync(browser, '#!/bin/sh\necho Chromium 156.0.8078.73 built on Debian\n', { mode: 0o755 });
  expect(browserVersion(browser, join(folder, 'full disk/engine.json'))).toBe('156.0.8078.73');
});
