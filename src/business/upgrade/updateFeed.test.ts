import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { modifyUpdateConfig } from './updateFeed';

const folder = mkdtempSync(join(tmpdir(), 'feed-'));
afterAll(() => rmSync(folder, { recursive: true }));

test.each([
  ['url: old\nprovider: generic\n', 'url: https://feed.test/\nprovider: generic\n'],
  ['provider: generic\n', 'provider: generic\nurl: https://feed.test/\n'],
  ['a: [broken', 'a: [broken'],
  [undefined, undefined],
])('the feed of %j', async (before, after) => {
  const file = join(mkdtempSync(join(folder, 'case-')), 'app-update.yml');
  if (before) writeFileSync(file, before);
  await modifyUpdateConfig('https://feed.test/', file);
  expect(existsSync(file) ? readFileSync(file, 'utf8') : undefined).toBe(after);
});
