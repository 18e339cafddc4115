import { join } from 'node:path';
import { TEMP_SUB_PATH_ENUM } from '@/enum/paths';
import { host, type PageRequest, type PageResponse } from '@/shell';
import { print } from '@/utils/print';
import { coursewareAnswer, coursewarePlace, coursewareRoot } from './courseware';

async function answer({ url, headers }: PageRequest): Promise<PageResponse | null> {
  const place = coursewarePlace(url);
  print('ashvane path', place ? join(coursewareRoot, place.folder, place.path) : '');
  if (!place) return null;
  const asked = { url, range: headers.Range ?? headers.range };
  const found = await coursewareAnswer(join(coursewareRoot, place.folder), place.path, asked);
  return found.status === 404 ? null : found;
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
