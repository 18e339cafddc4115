import { expect, test, vi } from 'vitest';
import { requestFactory } from '@/common/network/simple/requestFactory';
import { checkForUpdateMac } from './macFeed';

test.for([
  ['https://a.test/mac/any.dmg', 'korvani-2.0.dmg', 'https://a.test/mac/korvani-2.0.dmg'],
  ['https://a.test/mac/any.dmg', 'http://a.test/korvani.dmg', '当前更新链接不合法'],
  ['https://a.test/m ac/any.dmg', 'korvani.dmg', '当前更新链接不合法'],
])('%s with a feed that names %s gives %s', async ([offered, path, outcome]) => {
  vi.spyOn(requestFactory, 'get').mockImplementation(async (url) =>
    Buffer.from(url === 'https://a.test/mac/latest-mac.yml' ? `version: 2.0.0\npath: ${path}\n` : ''),
  );
  expect(await checkForUpdateMac(offered).catch((error: Error) => error.message)).toBe(outcome);
});
