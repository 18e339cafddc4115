import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { requestFactory } from '@/common/network/simple/requestFactory';
import { modifyUpdateConfig, newestBeside } from './macFeed';

test.for([
  ['https://a.test/mac/any.dmg', '99.0', 'korvani-99.dmg', 'https://a.test/mac/korvani-99.dmg'],
  ['https://a.test/mac/any.dmg', '0.9.0', 'korvani-0.9.dmg', 'the feed has no newer client'],
  ['https://a.test/mac/any.dmg', '99.0', 'http://a.test/korvani.dmg', '当前更新链接不合法'],
  ['https://a.test/m ac/any.dmg', '99.0', 'korvani.dmg', '当前更新链接不合法'],
])('%s with a feed of version %s that names %s gives %s', async ([offered, version, path, outcome]) => {
  vi.spyOn(requestFactory, 'get').mockImplementation(async (url) =>
    Buffer.from(url === 'https://a.test/mac/latest-mac.yml' ? `version: ${version}\npath: ${path}\n` : ''),
  );
  expect(await newestBeside(offered).catch((error: Error) => error.message)).toBe(outcome);
});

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
