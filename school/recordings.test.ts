/*
 * Checks that each lesson opening in the video player has a recording, and that the addresses in
 * its download task deliver what the task promises. No server runs: `delivered` hands a bare
 * request to the first matching route in `services`. The encoded playlist is fetched that way,
 * decoded, and its segments are fetched in turn and measured.
 */
import { describe, expect, it } from 'vitest';
import { decodeM3u8 } from '@/addons/natives/playlistCodec';
import { matches, type SchoolRequest } from './answers';
import { downloadTask, recordingOf, recordings } from './recordings';
import { services } from './services';
import { lessonsOf } from './world';

async function delivered(url: string): Promise<Buffer> {
  const { host, pathname: path } = new URL(url);
  const request = { host, path, url, method: 'GET', headers: {}, query: {} } as SchoolRequest;
  const answer = await services.find((route) => matches(route, request))?.answer(request);
  if (!answer) throw new Error(`The school does not deliver ${url}`);
  return Buffer.from(answer.body as string | Buffer);
}

describe('a recorded lesson', () => {
  it('is there for every lesson that opens in the player', () => {
    const played = lessonsOf().filter(({ room }) => room === 'video');
    expect(played.filter(({ id }) => !recordingOf(id))).toEqual([]);
  });

  it.each(Object.entries(recordings))('%s is delivered as its task says', async (_kind, recording) => {
    const { url, extInfo } = downloadTask(recording, 7);
    // The task's own file is added because `files` is empty for a lesson with one plain room. With
    // three rooms the class's file is therefore checked twice.
    for (const file of [{ url, fileSize: extInfo.fileSize }, ...extInfo.files]) {
      const playlist = decodeM3u8({ content: String(await delivered(file.url)), filename: file.url });
      const segments = await Promise.all(playlist.match(/^https:.*\.ts$/gm)!.map(delivered));
      expect(Buffer.concat(segments)).toHaveLength(file.fileSize);
      // Every packet of a transport stream begins with this byte.
      expect(segments.every((segment) => segment[0] === 0x47 && segment.length % 188 === 0)).toBe(true);
    }
  });
});
