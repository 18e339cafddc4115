// Gives players what they need to play a downloaded lesson.
import { lstatSync } from 'node:fs';
import { basename, dirname, join, win32 } from 'node:path';
import { getOfflineVideoPath } from '@/common/system/file-manager/folders';
import { allLessons, recordedFolder } from '@/common/system/file-manager/lessons';
import { runtimeConfig } from '@/config/runtimeConfig';
import { APP_TEMP_PATH, APP_USER_LOCAL_TEMP_PATH } from '@/config/paths';
import { replaceFile } from '@/data/replaceFile';
import { OfflineLog } from '@/logger';
import { host } from '@/shell';
import { isInside } from '@/shell/system/isInside';
import { isSegment } from '@/utils/segments';
import { playableList } from './damage';
import { openFile } from './openFile';
import { decodeM3u8, replaceTSList } from './playlist';

/** Other accounts may share the system's temporary folder. A folder there that another account has made is not used. */
function offlinePlayM3U8FilePath(): string {
  const folder = join(APP_TEMP_PATH, runtimeConfig.appName);
  const found = lstatSync(folder, { throwIfNoEntry: false });
  const isOurs = !found || (found.isDirectory() && found.uid === (process.getuid?.() ?? found.uid));
  return isOurs ? folder : join(APP_USER_LOCAL_TEMP_PATH, runtimeConfig.appName);
}

const lessonFolders = (): string[] => [
  getOfflineVideoPath(),
  ...allLessons().flatMap((lesson) => recordedFolder(lesson) ?? []),
];

/** The playlist of the longest lesson has a few hundred kilobytes. */
const LONGEST_PLAYLIST = 10_000_000;

async function readPlaylist(path: string): Promise<string> {
  const file = await openFile(path);
  try {
    if ((await file.stat()).size > LONGEST_PLAYLIST) throw new Error(`no playlist: ${path}`);
    return await file.readFile('utf8');
  } finally {
    await file.close();
  }
}

/** Writes the decoded playlist of a lesson, with the paths of its segments. Returns an empty text if that fails. */
export async function createTempM3U8File(path: string): Promise<string> {
  try {
    if (!path.includes('.m3u8')) return '';
    if (!lessonFolders().some((folder) => isInside(folder, path))) throw new Error(`not of a lesson: ${path}`);
    const text = decodeM3u8({ content: await readPlaylist(path), filename: basename(path) });
    if (!text) return '';
    // The segments lie beside the playlist. If others could write there, a line may name any path, even another computer's.
    const withPath = (line: string) =>
      isSegment(line.trim()) ? join(dirname(path), win32.basename(line.trim())).replaceAll('\\', '/') : line;
    const file = join(offlinePlayM3U8FilePath(), 'krvoffline.m3u8');
    const playlist = await playableList(replaceTSList(text, withPath));
    host.session.servePlaylist(file, playlist);
    try {
      replaceFile(file, playlist, { isFlushed: false });
      OfflineLog.info('createTempM3U8File write done');
    } catch (error) {
      // Pages get the playlist even if it cannot be written, so that lessons can be played while the disk is full.
      OfflineLog.warn('createTempM3U8File', error);
    }
    return file;
  } catch (error) {
    OfflineLog.error(' create temp m3u8 file failed', error);
    return '';
  }
}

/** Allows entitled pages to load the lessons and the temporary playlist. */
export function serveOfflineLessons(): void {
  host.session.serveData(() => [offlinePlayM3U8FilePath(), ...lessonFolders()]);
}
