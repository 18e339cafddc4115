import { APP_USER_LOCAL_TEMP_PATH } from '@/config/paths';

/** The folder of course-ware that pages may read. */
export const coursewareRoot = APP_USER_LOCAL_TEMP_PATH;

/** Text in an address that stands for a folder of downloaded course-ware; the first that an address holds counts. */
export const coursewareFolders = {
  courseware_local_app: '/Courseware/app/',
  courseware_local_data: '/Courseware/data/',
  velk_code_local_scratchEditor: '/Code/scratchEditor/',
} as const;

/** The marker's folder, and the path that follows the marker's last occurrence; nothing without a marker. */
export function coursewarePlace(url: string): { folder: string; path: string } | undefined {
  const [marker, folder] = Object.entries(coursewareFolders).find(([text]) => url.includes(text)) ?? [];
  if (!marker || !folder) return undefined;
  return { folder, path: url.slice(url.lastIndexOf(marker) + marker.length).split(/[?#]/)[0] };
}

/**
 * The kinds that pages have to be told; they find out all others by themselves. A file's extension decides, so that a
 * page in a folder "css" stays a page; the name of one without an extension may say it anywhere.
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
