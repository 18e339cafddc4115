import { APP_USER_LOCAL_TEMP_PATH } from '@/config/paths';
import type { PageResponse } from '@/shell';
import { type AskedFile, fileAnswer } from '@/shell/session/fileAnswer';
import { placeIn } from './findFile';

/** The folder of course-ware that pages may read. */
export const coursewareRoot = APP_USER_LOCAL_TEMP_PATH;

/** Markers in addresses, and the folders of downloaded course-ware that they stand for. The first match here counts. */
export const coursewareFolders = {
  courseware_local_app: '/Courseware/app/',
  courseware_local_data: '/Courseware/data/',
  velk_code_local_scratchEditor: '/Code/scratchEditor/',
} as const;

/** Returns the marker's folder and the path after the marker's last occurrence, or nothing if there is no marker. */
export function coursewarePlace(url: string): { folder: string; path: string } | undefined {
  const [marker, folder] = Object.entries(coursewareFolders).find(([text]) => url.includes(text)) ?? [];
  if (!marker || !folder) return undefined;
  return { folder, path: url.slice(url.lastIndexOf(marker) + marker.length).split(/[?#]/)[0] };
}

/** Returns the type of a file whose name has no extension, such as the saved style of a web font. */
function unusualType(path: string): string {
  if (/\.[^./]+$/.test(path)) return '';
  return path.includes('svg', 1) ? 'image/svg+xml' : path.includes('css', 1) ? 'text/css' : '';
}

/** Headers of every answer with course-ware. */
export const coursewareHeaders = {
  'Access-Control-Allow-Origin': '*',
  'Access-Control-Allow-Credential': 'true',
  'Access-Control-Allow-Methods': 'GET,POST,PUT,DELETE,OPTIONS',
};

/** Answers a request for course-ware. `way` is the path from its address, which leads to a place below the folder. */
export async function coursewareAnswer(
  root: string,
  way: string,
  { url, range }: Pick<AskedFile, 'url' | 'range'>,
): Promise<PageResponse> {
  const path = placeIn(root, way);
  if (path === null) return { status: 404 };
  const answer = await fileAnswer({ root, path, url, range, otherwise: unusualType(way) });
  return { ...answer, headers: { ...answer.headers, ...coursewareHeaders } };
}
