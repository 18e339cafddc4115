// Functions for the playlists of lessons: their names, their segments and their encoded form.
import * as codec from '@/addons/natives/playlistCodec';
import { OfflineLog } from '@/logger';
import { diskName } from '@/shell/system/disk';
import { isPlainName } from '@/utils/preload';
import { isSegment } from '@/utils/segments';

/** Returns an empty text if there is no folder before the name. Throws if the address cannot be decoded. */
export function getM3U8FileNameFromURL(url: string): string {
  const [way] = decodeURIComponent(url).split('.m3u8');
  const at = way.lastIndexOf(way.includes('/') ? '/' : '\\');
  return at < 0 ? '' : `${way.slice(at + 1)}.m3u8`;
}

export const isTsLine = (line: string): boolean => line.includes('.ts') && !line.startsWith('#');

export const getTsList = (text: string): string[] => text.split('\n').filter(isTsLine);

export const replaceTSList = (text: string, change: (line: string) => string): string =>
  text.split('\n').map(change).join('\n');

/** A line that names a key, the head of MP4 segments, another playlist or any other file that is not downloaded. */
const namesOther = (line: string): boolean => (isSegment(line.trim()) ? !isTsLine(line) : line.includes('URI="'));

/**
 * Returns the file name for each segment line of a playlist from the school. Throws if there is none or a line contains no
 * name, or if the lesson could not be played with its segments alone.
 */
export function segmentNames(text: string): Map<string, string> {
  const other = text.split('\n').find(namesOther);
  if (other) throw new Error(`not kept: ${other}`);
  const names = new Map<string, string>();
  const taken = new Set<string>();
  for (const line of new Set(getTsList(text))) {
    const own = new URL(line).pathname.split('/').find((piece) => piece.includes('.ts'));
    if (!isPlainName(own)) throw new Error(`no name of a segment: ${line}`);
    // Two addresses may differ only in their folder or query, so a second one gets a number. The same playlist always
    // gets the same names.
    let name = diskName(own);
    while (taken.has(name)) name = `${names.size}-${name}`;
    taken.add(name);
    names.set(line, name);
  }
  if (names.size === 0) throw new Error('not kept: no segments');
  return names;
}

const orEmpty =
  (code: (playlist: codec.Playlist) => string, failure: string) =>
  (playlist: codec.Playlist): string => {
    try {
      return code(playlist);
    } catch (error) {
      OfflineLog.error(failure, error);
      return '';
    }
  };

export const decodeM3u8 = orEmpty(codec.decodeM3u8, 'try decodeM3u8 failed:');
export const encodeM3u8 = orEmpty(codec.encodeM3u8, 'try encoding M3u8 failed: ');
