import { open, readFile, realpath, stat } from 'node:fs/promises';
import { basename, extname, isAbsolute, join, normalize, relative, sep } from 'node:path';
import { LOCAL_HOST } from '../addresses/hosts';
import { diskPath } from '../system/disk';
import type { PageResponse } from '../types';

/** The browser takes answers of some 60 MB. Media players ask for parts; larger files belong to the file server. */
const MOST = 32 * 1024 * 1024;

const isInside = (folder: string, path: string): boolean => {
  const way = relative(folder, path);
  return way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way);
};

interface Place {
  folder: string;
  path: string;
}

/** Returns the names in an address's path, or undefined if they cannot be names of files. */
function namesOf(url: string): string[] | undefined {
  try {
    const names = new URL(url).pathname.slice(1).split('/').map(decodeURIComponent);
    return names.some((name) => name.includes('\0')) ? undefined : names;
  } catch {
    return undefined;
  }
}

/** Reads the address's path as an absolute one on disk. On Windows a drive or a server follows the first slash. */
function wholePath(url: string): string | undefined {
  const way = namesOf(url)?.join('/');
  return way && diskPath(normalize(sep === '\\' && /^([a-z]:|\\\\)/i.test(way) ? way : `/${way}`));
}

function placeIn(folders: readonly string[], path: string | undefined): Place | undefined {
  if (!path) return undefined;
  const folder = folders.find((one) => isInside(one, path));
  return folder === undefined ? undefined : { folder, path };
}

/** Serves pages and files of the client's own folders, on a secure origin that exists in no network. */
export class LocalFiles {
  private readonly folders = new Map<string, string>();
  /** Called for each request, since the pupil can choose other folders. */
  dataFolders: () => readonly string[] = () => [];
  /** Playlists by their paths. The files themselves may be missing, for example because the disk was full. */
  readonly playlists = new Map<string, string>();

  /** Makes a folder readable for pages, under its own name or another. */
  serve(folder: string, name = basename(folder)): void {
    this.folders.set(name, normalize(folder));
  }

  isLocal = (url: string): boolean => url.startsWith(`https://${LOCAL_HOST}/`);

  url(path: string, search = ''): string {
    const full = normalize(path);
    for (const [name, folder] of this.folders) {
      if (!isInside(folder, full)) continue;
      const way = relative(folder, full).split(sep).map(encodeURIComponent).join('/');
      return `https://${LOCAL_HOST}/${encodeURIComponent(name)}/${way}${search && !search.startsWith('?') ? '?' : ''}${search}`;
    }
    throw new Error(`not in a folder that pages may read: ${path}`);
  }

  /** Returns null for an address that names no file of a served folder. */
  path = (url: string): string | null => this.servedPlace(url)?.path ?? null;

  /** Files of data folders are never shown as pages, because a local page may speak to the client. */
  async answer(url: string, headers: Record<string, string>, asPage: boolean): Promise<PageResponse> {
    const served = this.servedPlace(url);
    const place = served ?? (asPage ? undefined : placeIn(this.dataFolders(), wholePath(url)));
    if (!place) return { status: 404 };
    const playlist = served ? undefined : this.playlists.get(place.path);
    if (playlist !== undefined) return playlistAnswer(playlist);
    try {
      const [real, folder] = await Promise.all([realpath(place.path), realpath(place.folder)]);
      // A symbolic link must not lead out of the folder.
      if (!isInside(folder, real)) return { status: 403 };
      const found = await stat(real);
      if (!found.isFile()) return { status: 404 };
      if (!served && extname(real) === '.m3u8' && found.size <= MOST)
        return playlistAnswer(await readFile(real, 'utf8'));
      return await readPart(real, found.size, headers.Range ?? headers.range);
    } catch {
      return { status: 404 };
    }
  }

  /** An address contains either a file's absolute path, or the name of a served folder and the path inside it. */
  private servedPlace(url: string): Place | undefined {
    if (!this.isLocal(url)) return undefined;
    const [name = '', ...way] = namesOf(url) ?? [];
    const folder = this.folders.get(name);
    const byPath = placeIn([...this.folders.values()], wholePath(url));
    return byPath ?? (folder === undefined ? undefined : placeIn([folder], join(folder, diskPath(way.join('/')))));
  }
}

/** A playlist on disk names its segments by their paths. Pages would take those for addresses, so they are replaced. */
function playlistAnswer(text: string): PageResponse {
  const addressOf = (file: string): string =>
    `https://${LOCAL_HOST}/${file.replace(/^\//, '').split('/').map(encodeURIComponent).join('/')}`;
  const lines = text.split('\n').map((line) => (isAbsolute(line) ? addressOf(line) : line));
  const headers = { 'content-type': 'application/vnd.apple.mpegurl', 'cache-control': 'no-store' };
  return { status: 200, headers, body: lines.join('\n') };
}

async function readPart(path: string, size: number, range: string | undefined): Promise<PageResponse> {
  const { mediaTypeOf } = await import('./mediaType');
  const headers: Record<string, string> = {
    'content-type': mediaTypeOf(path),
    'accept-ranges': 'bytes',
    'cache-control': 'no-store',
  };
  const asked = range === undefined ? null : /^bytes=(\d*)-(\d*)$/.exec(range);
  let [from, to] = [0, size - 1];
  if (asked) {
    const [, first = '', last = ''] = asked;
    from = first === '' ? Math.max(0, size - Number(last)) : Number(first);
    to = first === '' || last === '' ? size - 1 : Math.min(Number(last), size - 1);
    if (from > to) return { status: 416, headers: { 'content-range': `bytes */${size}` } };
    to = Math.min(to, from + MOST - 1);
    headers['content-range'] = `bytes ${from}-${to}/${size}`;
  } else if (size > MOST) return { status: 413, headers };
  const file = await open(path);
  try {
    const body = Buffer.alloc(to - from + 1);
    const { bytesRead } = await file.read(body, 0, body.length, from);
    return { status: asked ? 206 : 200, headers, body: body.subarray(0, bytesRead) };
  } finally {
    await file.close();
  }
}
