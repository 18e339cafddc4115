// The school's videos, as `make.mjs` has made them: H.264 and AAC in MPEG-TS segments of equal length.
import { readFileSync } from 'node:fs';
import { resolve } from 'node:path';
import table from './videos.json';

export type VideoName = keyof typeof table.videos;

/** `courseware` and `teacher` of a video are the plain colours in the upper left tenth of the two `areas`. */
export const { videos } = table;

/** The places of course-ware and teacher in the frame of every video. */
export const areas = { courseware: table.courseware, teacher: table.teacher };

export interface Segment {
  /** The name under which it is delivered. */
  name: string;
  content: Buffer;
}

export const segmentsOf = (video: VideoName): Segment[] =>
  Array.from({ length: videos[video].seconds / table.segmentSeconds }, (_, index) => {
    const number = String(index).padStart(2, '0');
    return { name: `${video}-${number}.ts`, content: readFileSync(resolve('school/media', video, `${number}.m2t`)) };
  });

/** Returns the plain playlist, with `base` in front of each segment's name. */
export const playlistOf = (video: VideoName, base = ''): string =>
  [
    '#EXTM3U',
    '#EXT-X-VERSION:3',
    `#EXT-X-TARGETDURATION:${table.segmentSeconds}`,
    '#EXT-X-MEDIA-SEQUENCE:0',
    '#EXT-X-PLAYLIST-TYPE:VOD',
    ...segmentsOf(video).flatMap(({ name }) => [`#EXTINF:${table.segmentSeconds.toFixed(3)},`, base + name]),
    '#EXT-X-ENDLIST',
    '',
  ].join('\n');
