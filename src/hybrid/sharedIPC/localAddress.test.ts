import { expect, it } from 'vitest';
import { localAddress } from './localAddress';

it.each([
  ['/home/a/课 #1/100%?.ts', 'https://client.invalid/home/a/%E8%AF%BE%20%231/100%25%3F.ts'],
  ['C:\\Users\\a b\\x.png', 'https://client.invalid/C%3A/Users/a%20b/x.png'],
  ['\\\\server\\share\\x.png', 'https://client.invalid//server/share/x.png'],
  ['file:///home/a%20b/index.html?id=1#top', 'https://client.invalid/home/a%20b/index.html?id=1#top'],
  ['https://example.test/a.m3u8', 'https://example.test/a.m3u8'],
  ['//example.test/a.png', '//example.test/a.png'],
  ['blob:https://client.invalid/1', 'blob:https://client.invalid/1'],
  ['', ''],
])('%s is loaded as %s', (source, address) => expect(localAddress(source)).toBe(address));
