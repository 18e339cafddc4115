import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { TEMP_SUB_PATH_ENUM } from '@/enum/paths';
import { host, type PageRequest, type PageResponse } from '@/shell';
import { print } from '@/utils/print';
import { coursewareHeaders, coursewarePlace, coursewareRoot } from './courseware';
import { findFile } from './findFile';
import { HttpServer } from './httpServer';

/** The file server sends larger files and parts of files, because a scheme must send each file as a whole. */
const MOST_BYTES = 16 * 1024 * 1024;

async function answer({ url, headers }: PageRequest): Promise<PageResponse | { redirect: string } | null> {
  const place = coursewarePlace(url);
  const path = place ? place.folder + place.path : '';
  const file = place && (await findFile(join(coursewareRoot, place.folder), place.path));
  print('ashvane path', file?.path ?? path);
  if (!file) return null;
  if (headers.Range || headers.range || file.size > MOST_BYTES) {
    return { redirect: await HttpServer.addressOf(path) };
  }
  return { status: 200, headers: coursewareHeaders(url), body: await readFile(file.path) };
}

/** Serves course-ware under a scheme of its own. Call this before the first page opens. */
export function customProtocol(): void {
  host.session.handleScheme('ashvane', answer);
}

/** The folders into which course-ware is unpacked: that of lectures, and those for which markers in addresses stand. */
const folders = [TEMP_SUB_PATH_ENUM.LECTURE, 'Courseware', 'Code', 'Cocos', 'Cocosfe'];

/** Lets views show course-ware from the disk, but nothing else from the temporary folder. */
export function serveCoursewarePages(): void {
  for (const name of folders) host.session.serveFolder(join(coursewareRoot, name));
}
