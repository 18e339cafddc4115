// Playlists as other recorders write them: from the network, and downloaded.
import { readFileSync } from 'node:fs';
import { beforeAll, expect, test, vi } from 'vitest';
import { encodeM3u8 } from '@/addons/natives/playlistCodec';
import type { Answer, Answerer, SchoolRequest } from '@school/answers';
import { playlistOf, segmentsOf, videos } from '@school/media/videos';
import { downloadTask, recordings, streamUrl, videoBase } from '@school/recordings';
import { openWindow, patience, schoolOfFile } from '@test/support/home';
import { without } from '@test/support/segments';
import { Downloads, UID } from '../lessons/downloads';
import { playerPage } from '../plugins/playerPage';

// Derives unusual playlists from a plain one and checks what the client makes of them, both as
// downloads and as streams. One client and one page with the record player serve all the tests.
// The page gathers the player's messages in `heard`, which each start empties first, so that
// messages from the lesson before cannot count for the next one.
vi.setConfig({ testTimeout: 120_000, hookTimeout: 180_000 });

const school = await schoolOfFile();
let home: Downloads;
let page: number;

beforeAll(async () => {
  home = await Downloads.start(school);
  // The answer must be in place before the window asks for the page.
  school.answer('/player', { body: playerPage() });
  page = (await openWindow(home.client, school.url('course', '/player'))).pageId;
});

const plain = playlistOf('fractions', videoBase('fractions'));
/**
 * Ends with `#EXTINF` because it replaces the first one in the playlist, which puts the key in
 * front of the first segment.
 */
const key = '#EXT-X-KEY:METHOD=AES-128,URI="https://static.korvani.test/key"\n#EXTINF';
/**
 * Only the text of the playlist changes: a tag for the initial part goes before the first segment,
 * and the segments get other names.
 */
const fragments = plain.replace('#EXTINF', '#EXT-X-MAP:URI="init.mp4"\n#EXTINF').replaceAll('.ts', '.m4s');
/**
 * `more` lands between the header and the entry for the stream, where the sound's own tag is put.
 */
const qualities = (more = '') => `#EXTM3U\n${more}#EXT-X-STREAM-INF:BANDWIDTH=200000\n${streamUrl('fractions')}\n`;

const KEPT = 200;
const PROGRAM_ERROR = 202;

/** Resolves with the length that the record player reports, once the lesson plays at its beginning. */
const lengthOf = (address: string): Promise<unknown> =>
  home.client.do(
    'run',
    {
      page,
      code: `(async () => {
        heard.length = 0;
        start(${JSON.stringify(address)});
        const find = (name) => heard.find((message) => message.name === name);
        while (!heard.some(({ dulation }) => dulation > 0) && !find('OnError')) await new Promise((done) => setTimeout(done, 50));
        return [find('OnPlayerMaxDulationTime')?.max_dulation_time, find('OnPlayerDulation')?.dulation];
      })()`,
    },
    patience,
  );

// The first three kinds must be kept and play, and the other four must end with 202. The pattern
// for blanks turns `:VOD` into `: VOD `.
test.for<[string, string, number]>([
  ['without an end mark', plain.replace('#EXT-X-ENDLIST\n', ''), KEPT],
  ['with a wrong length of its segments', plain.replace('DURATION:5', 'DURATION:2'), KEPT],
  ['with blanks in its tags', plain.replaceAll(/:(VOD|0)/g, ': $1 '), KEPT],
  ['in fragmented MP4', fragments, PROGRAM_ERROR],
  ['with a key', plain.replace('#EXTINF', key), PROGRAM_ERROR],
  ['in several qualities', qualities(), PROGRAM_ERROR],
  ['with its sound apart', qualities('#EXT-X-MEDIA:TYPE=AUDIO,GROUP-ID="a",NAME="a",URI="a.m3u8"\n'), PROGRAM_ERROR],
])('a lesson %s plays with and without a network, or has not been downloaded', async ([id, content, expected]) => {
  // The download gets the playlist in its encoded form, while the stream further down gets the
  // same content as plain text.
  school.answer('/recorded/lesson.m3u8', { body: encodeM3u8({ content, filename: 'lesson.m3u8' }) });
  const task = { ...downloadTask(recordings.single, UID, id), url: school.url('static', '/recorded/lesson.m3u8') };
  const { code, path } = await home.download(task);
  expect(code).toBe(expected);
  if (code !== KEPT) return;
  school.answer('/recorded/stream.m3u8', { body: content, headers: { 'access-control-allow-origin': '*' } });
  // The copy on the disk and the stream must both report the full length and a first position of
  // 0. If the player reports an error before it plays, a value is missing and the comparison
  // fails.
  for (const address of [path, school.url('static', '/recorded/stream.m3u8')]) {
    expect(await lengthOf(address), address).toEqual([videos.fractions.seconds, 0]);
  }
});

const headers = { 'access-control-allow-origin': '*' };
const onlySound = ({ url }: SchoolRequest): Answer => {
  // The number in the address picks the segment, so a request for `fractions-07` gets the eighth
  // one, with its picture taken out.
  const { content } = segmentsOf('fractions')[Number(/fractions-(\d+)/.exec(url)![1])];
  return { body: without('picture', content), headers };
};

test.for<[string, RegExp, Answerer]>([
  ['without a segment that the school has lost', /fractions-01/, () => ({ status: 404 })],
  ['without a quality that the school has lost', /better/, () => ({ status: 404 })],
  ['without pictures, if it has none', /fractions-\d/, onlySound],
])('a lesson in several qualities plays on %s', async ([, requests, answer]) => {
  // Joins two entries into one playlist. The second loses its header line, as there may be just
  // one, and its address ends in `?better`, so that a test can make that quality alone fail.
  const body = `${qualities()}${qualities().replace('#EXTM3U\n', '').replace('.m3u8', '.m3u8?better')}`;
  school.answer('/recorded/index.m3u8', { body, headers });
  const mend = school.answer(requests, answer);
  await home.client.run(page, `heard.length = 0; start('${school.url('static', '/recorded/index.m3u8')}'); 0`);
  // A segment lasts five seconds, so `fractions-01` covers seconds 5 to 10. A position after 10
  // shows that the player got past it.
  await home.client.waitFor(() => home.client.run(page, `heard.some(({ dulation }) => dulation > 10)`), patience);
  mend();
});

test('a lesson has failed at once if the browser refuses its pictures', async () => {
  const file = readFileSync('test/support/h265.mp4');
  // In MP4, four bytes with the size stand before the name of a box. The cut therefore lies four
  // bytes before `styp`, with the initial part on its left and the media on its right.
  const start = file.indexOf('styp') - 4;
  school.answer('/recorded/init.mp4', { body: file.subarray(0, start), headers });
  school.answer('/recorded/0.m4s', { body: file.subarray(start), headers });
  const body = '#EXTM3U\n#EXT-X-TARGETDURATION:10\n#EXT-X-MAP:URI="init.mp4"\n#EXTINF:10,\n0.m4s\n#EXT-X-ENDLIST\n';
  school.answer('/recorded/h265.m3u8', { body, headers });
  await home.client.run(page, `heard.length = 0; start('${school.url('static', '/recorded/h265.m3u8')}'); 0`);
  await home.client.waitFor(() => home.client.run(page, `heard.some(({ name }) => name === 'OnError')`), patience);
  // One request for the playlist means that the player reported the error without loading the
  // lesson again first.
  expect(school.requests.filter(({ path }) => path === '/recorded/h265.m3u8')).toHaveLength(1);
});
