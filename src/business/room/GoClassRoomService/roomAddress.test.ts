import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { expect, test } from 'vitest';
import { STATIC_PATH } from '@/config/paths';
import { runtimeConfig } from '@/config/runtimeConfig';
import { pageOfOfflineRoom, pageOfRoomV1 } from './roomAddress';

const mark = '&offinep=/elearning/course/local_videoplayer';
const player = (name: string): string => join(STATIC_PATH, runtimeConfig.offlineSanliveRoom, name);
const builtIn = join(STATIC_PATH, 'errorTips/index.html');
const query = '?lessonVideo=%2Flocal_a%2Fb.m3u8&uid=7';

test.for([
  [
    'file:///elearning/course/local_videoplayer_tss',
    true,
    { path: player('videoplayer_tss.html'), search: query + mark },
  ],
  [
    'https://client.invalid/elearning/course/local_videoplayer',
    true,
    { path: player('videoplayer.html'), search: query + mark },
  ],
  ['https://a.test/room', true, { url: `https://a.test/room${query}${mark}` }],
  [
    'https://a.test/elearning/course/local_videoplayer',
    false,
    { url: `https://a.test/elearning/course/local_videoplayer${query}` },
  ],
  [pathToFileURL(builtIn).href, false, { path: builtIn, search: query }],
  ['file:///elearning/course/local_../../../../evil.html', true, undefined],
  [`${STATIC_PATH}/../evil.html`, false, undefined],
  ['file:///etc/passwd', false, undefined],
  ['file://elsewhere/%2F', false, undefined],
  ['javascript:alert(1)', false, undefined],
] as const)('the room at %s, offline: %s', ([address, isOffline, page]) => {
  expect(pageOfRoomV1(address + query, isOffline)).toEqual(page);
});

test('the player of a mixed room is a built-in page, and ids add nothing to its query', () => {
  expect(pageOfOfflineRoom({ url: 'file:///common_resource/mix-room-local/room.html', uid: 7, id: '9&uid=8' })).toEqual(
    {
      path: join(STATIC_PATH, 'common_resource/mix-room-local/room.html'),
      search: '?uid=7&id=9%26uid%3D8',
    },
  );
  for (const url of [undefined, '', 'room.html', 'file:///', 'file:///a/../../evil.html']) {
    expect(pageOfOfflineRoom({ url, uid: 7, id: 9 }), url).toBeUndefined();
  }
});
