import { APP_USER_LOCAL_TEMP_PATH } from '@/config/paths';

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

/**
 * Returns the type of pictures in SVG and of styles; pages recognise all other types by themselves. The extension
 * decides, so that a page in a folder "css" stays a page. If there is no extension, the whole path is searched.
 */
function contentType(path: string): string | undefined {
  const extension = /\.([^./]+)$/.exec(path)?.[1];
  const text = extension === undefined ? path.slice(1) : extension;
  return text.includes('svg') ? 'image/svg+xml' : text.includes('css') ? 'text/css' : undefined;
}

export function coursewareHeaders(url: string): Record<string, string> {
  const type = contentType(url.split(/[?#]/)[0]);
  return {
    'Access-Control-Allow-Origin': '*',
    'Access-Control-Allow-Credential': 'true',
    'Access-Control-Allow-Methods': 'GET,POST,PUT,DELETE,OPTIONS',
    ...(type && { 'Content-Type': type }),
  };
}
