/*
 * Runs `playableList` on real files in a temporary folder and compares the playlist that comes
 * back. Two tests use artificial segments, with only the right size and packet starts; the last
 * needs a real recording, because it is about tracks. File names are shared, so each test writes
 * its segments anew.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { segmentsOf } from '@school/media/videos';
import { without } from '@test/support/segments';
import { notOnWindows } from '@test/support/systems';
import { playableList } from './damage';

const folder = mkdtempSync(join(tmpdir(), 'segments-'));
afterAll(() => rmSync(folder, { recursive: true }));

/** Returns packets of a video in which some bytes are damaged. */
function segment(spoilt?: [from: number, to: number], packets = 500): Buffer {
  // A packet has 188 bytes and begins with 0x47, so 500 packets make 94,000 bytes.
  const content = Buffer.alloc(packets * 188, 1);
  for (let at = 0; at < content.length; at += 188) content[at] = 0x47;
  return spoilt ? content.fill(0, ...spoilt) : content;
}

// 50,000 is no multiple of 188, and zeros up to 94,000 reach the last packet. The block from 8192
// to 8704 leaves both ends whole, so only the check of every packet finds it, at 44 × 188 = 8272.
test.for<[string, Buffer | undefined]>([
  ['missing', undefined],
  ['empty', Buffer.alloc(0)],
  ['cut off', segment().subarray(0, 50_000)],
  ['a page of the web', Buffer.from('<!doctype html>'.padEnd(188))],
  ['empty from the middle on', segment([49_152, 94_000])],
  ['spoilt in one block of the disk', segment([8192, 8704])],
])('a segment that is %s is replaced by the one before it, and marked', async ([, content]) => {
  const [before, damaged, after] = ['0.ts', '1.ts', '2.ts'].map((name) => join(folder, name));
  // The rows share this path. A file left by another row would spoil the missing case.
  rmSync(damaged, { force: true });
  for (const path of [before, after]) writeFileSync(path, segment());
  if (content) writeFileSync(damaged, content);
  const lines = (await playableList(['#EXTM3U', before, damaged, after].join('\n'))).split('\n');
  const around = '#EXT-X-DISCONTINUITY';
  expect(lines).toEqual(['#EXTM3U', before, around, '#DAMAGED', before, around, after, '#EXT-X-ENDLIST', '']);
});

notOnWindows('a pipe in the place of a segment counts as damaged, and nobody waits for it', async () => {
  const [whole, pipe] = ['0.ts', 'pipe.ts'].map((name) => join(folder, name));
  writeFileSync(whole, segment());
  // Nobody writes to this pipe, so an ordinary open for reading would block.
  execFileSync('mkfifo', [pipe]);
  expect(await playableList([whole, pipe].join('\n'))).toContain('#DAMAGED');
});

test('segments at the beginning that lack a track are replaced, but no more than half of the lesson', async () => {
  const [{ content }] = segmentsOf('review');
  const [all, mute, blind] = [content, without('sound', content), without('picture', content)];
  const paths = ['0.ts', '1.ts', '2.ts', '3.ts', '4.ts'].map((name) => join(folder, name));
  const skipped = async (...contents: Buffer[]): Promise<number[]> => {
    contents.forEach((one, index) => writeFileSync(paths[index], one));
    const mended = (await playableList(paths.join('\n'))).split('\n');
    const segments = mended.filter((line) => !line.startsWith('#EXT') && line);
    // The index also counts the marks: two replaced segments give "#DAMAGED", segment, "#DAMAGED",
    // segment, thus 0 and 2.
    return segments.flatMap((line, index) => (line === '#DAMAGED' ? index : []));
  };
  expect(await skipped(mute, all, all, all, all)).toEqual([0]);
  expect(await skipped(blind, mute, all, all, all)).toEqual([0, 2]);
  // Three of five lack a track, so the median count is the lower one and the first segment already
  // counts as complete.
  expect(await skipped(mute, mute, mute, all, all)).toEqual([]);
  expect(await skipped(all, mute, all, all, all)).toEqual([]);
});
