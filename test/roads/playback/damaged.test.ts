// Kept lessons with damaged segments. The clock in the video's picture shows what is really played.
import { copyFileSync, readFileSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { encodeM3u8 } from '@/addons/natives/playlistCodec';
import { playlistOf, segmentsOf, type VideoName } from '@school/media/videos';
import { schoolOfFile } from '@test/support/home';
import { without } from '@test/support/segments';
import { sleeps } from '@test/support/sleep';
import { KeptLessons } from './keptLessons';

vi.setConfig({ testTimeout: 180_000, hookTimeout: 180_000 });

/** Longer than a player waits for a lesson that stands still. */
const SLEEP_MS = 11_000;
/**
 * The players show this text when they have jumped over a damaged part.
 */
const SKIPPED = '这一段视频已损坏，已为你跳过';

const school = await schoolOfFile();
let lessons: KeptLessons;

beforeAll(async () => {
  // Both lessons stay on the disk for the whole run, and the tests change their files in place.
  // What one test has damaged is still so for the next, unless that one writes the files anew.
  lessons = await KeptLessons.start(school, ['single', 'mixedRoom']);
});

afterEach(async () => {
  const { client, home } = lessons;
  // Only the home window may remain. A window can vanish between the listing and the closing, so
  // that failure is ignored.
  for (const { id } of await client.windows()) {
    if (id !== home.id) await client.do('close', { window: id }).catch(() => undefined);
  }
  await lessons.backHome();
});

/**
 * In order: the file is missing, empty, cut in half, full of zeros at its old length, or a picture
 * instead of a video. A call to `damage` can name five segments at most, one for each entry.
 */
const damages: ((path: string, size: number) => void)[] = [
  (path) => rmSync(path),
  (path) => truncateSync(path, 0),
  (path, size) => truncateSync(path, size / 2),
  (path, size) => writeFileSync(path, Buffer.alloc(size)),
  (path) => writeFileSync(path, readFileSync('school/media/poster.png')),
];

/** Puts the first segment on the disk as it is without its sound or its picture. */
function shorten(folder: string, video: VideoName, track: 'sound' | 'picture'): void {
  // Only the first segment is replaced. The playlist and the rest stay as they are.
  const [{ name, content }] = segmentsOf(video);
  writeFileSync(join(folder, name), without(track, content));
}

/** Damages these segments, which are five seconds long, each in another way. Also removes the playlist's end mark. */
function damage(folder: string, video: VideoName, damaged: readonly number[]): void {
  const filename = `${video}.m3u8`;
  // Without its end mark, a playlist reads like that of a broadcast which may still grow.
  const content = playlistOf(video).replace('#EXT-X-ENDLIST\n', '');
  writeFileSync(join(folder, filename), encodeM3u8({ content, filename }));
  // Each segment is first written whole, which also undoes earlier changes. The position in
  // `damaged` picks the damage: in [0, 1, 2, 5, 6], segment 5 is at position 3 and is filled with
  // zeros.
  for (const [index, { name, content }] of segmentsOf(video).entries()) {
    writeFileSync(join(folder, name), content);
    if (damaged.includes(index)) damages[damaged.indexOf(index)](join(folder, name), content.length);
  }
}

test('the playback player goes on after a sleep, and skips each damaged part and tells the pupil', async () => {
  let room = await lessons.open('single');
  // The test learns the clock's digits from the undamaged video.
  await room.shows('fractions', 0, 40);
  await room.seeks(0.1);
  await room.shows('fractions', 4);
  // The sleep takes 11 seconds, so 12 - 11 leaves only 1 as the last argument below. A lesson that
  // had played on would be well past that.
  await sleeps(lessons.client, SLEEP_MS);
  // While it slept, the lesson did not play on.
  await room.shows('fractions', 4, 12 - SLEEP_MS / 1000);
  expect(await room.reads()).not.toMatch(/损坏|异常|失败/);
  await room.leaves();
  await lessons.backHome();
  // Without its saved position, the lesson starts at the beginning again, where the changed
  // segment is.
  await lessons.run(`localStorage.removeItem('vod_player_record_list')`);
  shorten(lessons.folderOf('single'), 'fractions', 'sound');
  room = await lessons.open('single');
  await room.shows('fractions', 5, 9);
  await room.leaves();
  await lessons.backHome();
  await lessons.run(`localStorage.removeItem('vod_player_record_list')`);
  // Segments 1 to 5 cover the seconds 5 to 30, so after the first segment the clock must jump to
  // 30.
  damage(lessons.folderOf('single'), 'fractions', [1, 2, 3, 4, 5]);
  room = await lessons.open('single');
  await room.sees(SKIPPED);
  await room.shows('fractions', 30, 9);
  // The video is 40 seconds long, so 0.6 is second 24, inside the damaged part. The player must
  // again come out at 30.
  await room.seeks(0.6);
  await room.shows('fractions', 30, 9);
});

test('the mixed-room player skips damaged parts, even at the beginning', async () => {
  // The undamaged lesson is played first, so that the clock in its picture can be read before
  // anything is changed.
  let room = await lessons.openMixedRoom();
  await room.plays();
  await room.pictureClock();
  await room.leaves();
  await lessons.backHome();
  shorten(lessons.folderOf('mixedRoom'), 'adding', 'picture');
  room = await lessons.openMixedRoom();
  await room.shows(5, 9);
  await room.leaves();
  await lessons.backHome();
  // Segments 0 to 2 cover the seconds 0 to 15, and 5 and 6 cover 25 to 35. That is why the clock
  // is expected at 15 after the start and at 35 after the seek.
  damage(lessons.folderOf('mixedRoom'), 'adding', [0, 1, 2, 5, 6]);
  room = await lessons.openMixedRoom();
  await room.sees(SKIPPED);
  await room.shows(15, 9);
  await room.seeks(0.39);
  await room.shows(35, 20);
});

test('a lesson whose pictures the browser cannot decode has failed, and the pupil is told', async () => {
  // Puts a playlist with a single segment in place of the lesson's own, under the same name, so
  // that the player opens it as usual. The file is intact; only its picture format is the
  // obstacle.
  const replace = (kept: 'single' | 'mixedRoom', filename: string): void => {
    const folder = lessons.folderOf(kept);
    copyFileSync('test/support/h265.m2t', join(folder, 'h265.ts'));
    const content = '#EXTM3U\n#EXT-X-TARGETDURATION:10\n#EXTINF:10,\nh265.ts\n';
    writeFileSync(join(folder, filename), encodeM3u8({ content, filename }));
  };
  await lessons.run(`localStorage.removeItem('vod_player_record_list')`);
  replace('single', 'fractions.m3u8');
  const room = await lessons.open('single');
  await room.sees('系统出现异常，请刷新重试');
  await room.leaves();
  await lessons.backHome();
  replace('mixedRoom', 'adding.m3u8');
  // Here the sign of failure is the offer to load the lesson again.
  await (await lessons.openMixedRoom()).sees('重新加载');
});
