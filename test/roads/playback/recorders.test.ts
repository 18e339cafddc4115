// Playlists as other recorders write them: from the network, and downloaded.
import { beforeAll, expect, test, vi } from 'vitest';
import { encodeM3u8 } from '@/addons/natives/playlistCodec';
import { playlistOf, videos } from '@school/media/videos';
import { downloadTask, recordings, streamUrl, videoBase } from '@school/recordings';
import { openWindow, patience, schoolOfFile } from '@test/support/home';
import { Downloads, UID } from '../lessons/downloads';
import { playerPage } from '../plugins/playerPage';

vi.setConfig({ testTimeout: 120_000, hookTimeout: 180_000 });

const school = await schoolOfFile();
let home: Downloads;
let page: number;

beforeAll(async () => {
  home = await Downloads.start(school);
  school.answer('/player', { body: playerPage() });
  page = (await openWindow(home.client, school.url('course', '/player'))).pageId;
});

const plain = playlistOf('fractions', videoBase('fractions'));
const key = '#EXT-X-KEY:METHOD=AES-128,URI="https://static.korvani.test/key"\n#EXTINF';
const fragments = plain.replace('#EXTINF', '#EXT-X-MAP:URI="init.mp4"\n#EXTINF').replaceAll('.ts', '.m4s');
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

test.for<[string, string, number]>([
  ['without an end mark', plain.replace('#EXT-X-ENDLIST\n', ''), KEPT],
  ['with a wrong length of its segments', plain.replace('DURATION:5', 'DURATION:2'), KEPT],
  ['with blanks in its tags', plain.replaceAll(/:(VOD|0)/g, ': $1 '), KEPT],
  ['in fragmented MP4', fragments, PROGRAM_ERROR],
  ['with a key', plain.replace('#EXTINF', key), PROGRAM_ERROR],
  ['in several qualities', qualities(), PROGRAM_ERROR],
  ['with its sound apart', qualities('#EXT-X-MEDIA:TYPE=AUDIO,GROUP-ID="a",NAME="a",URI="a.m3u8"\n'), PROGRAM_ERROR],
])('a lesson %s plays with and without a network, or has not been downloaded', async ([id, content, expected]) => {
  school.answer('/recorded/lesson.m3u8', { body: encodeM3u8({ content, filename: 'lesson.m3u8' }) });
  const task = { ...downloadTask(recordings.single, UID, id), url: school.url('static', '/recorded/lesson.m3u8') };
  const { code, path } = await home.download(task);
  expect(code).toBe(expected);
  if (code !== KEPT) return;
  school.answer('/recorded/stream.m3u8', { body: content, headers: { 'access-control-allow-origin': '*' } });
  for (const address of [path, school.url('static', '/recorded/stream.m3u8')]) {
    expect(await lengthOf(address), address).toEqual([videos.fractions.seconds, 0]);
  }
});

test('a lesson in several qualities goes on behind a segment that the school has lost', async () => {
  const body = `${qualities()}${qualities().replace('#EXTM3U\n', '').replace('.m3u8', '.m3u8?better')}`;
  school.answer('/recorded/index.m3u8', { body, headers: { 'access-control-allow-origin': '*' } });
  school.answer(/fractions-01/, { status: 404 });
  await home.client.run(page, `heard.length = 0; start('${school.url('static', '/recorded/index.m3u8')}'); 0`);
  const passed = `heard.some(({ name }) => name === 'OnDamaged') && heard.some(({ dulation }) => dulation > 10)`;
  await home.client.waitFor(() => home.client.run(page, passed), patience);
});
