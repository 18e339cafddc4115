import { readFile } from 'node:fs/promises';
import { basename, extname, isAbsolute, join, normalize, relative, sep } from 'node:path';
import { LOCAL_HOST } from '../addresses/hosts';
import { diskPath } from '../system/disk';
import { isInside } from '../system/isInside';
import type { PageResponse } from '../types';
import { decodePath, fileAnswer, findFromRoot, findInside } from './fileAnswer';
import { valueOf } from './moves';

/** A longer file is no playlist, whatever its name says. */
const LONGEST_PLAYLIST = 32 * 1024 * 1024;

interface Place {
  folder: string;
  path: string;
}

/** Returns the names in an address's path, or undefined if they cannot be names of files. */
function namesOf(url: string): string[] | undefined {
  if (!URL.canParse(url)) return undefined;
  const names = new URL(url).pathname.slice(1).split('/').map(decodePath);
  return names.some((name) => name.includes('\0')) ? undefined : names;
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
    const { folder: root, path } = place;
    if (!served && extname(path) === '.m3u8') {
      const file = await findInside(root, path);
      if (file && file.size <= LONGEST_PLAYLIST) return playlistAnswer(await readFile(file.path, 'utf8'));
    }
    const answer = await fileAnswer({ root, path, url, range: valueOf(headers, 'range') });
    return { ...answer, headers: { ...answer.headers, 'cache-control': 'no-store' } };
  }

  /**
   * Returns the address of a file that a page names from the root of its server, or undefined if there is none. `pages`
   * are addresses that may be the page's; the first one that is in a served folder counts.
   */
  async fromRoot(url: string, pages: readonly string[]): Promise<string | undefined> {
    const page = pages.map((one) => this.servedPlace(one)).find(Boolean);
    const way = namesOf(url)?.join('/');
    const path = page && way !== undefined ? await findFromRoot(page.folder, page.path, diskPath(way)) : null;
    return path === null ? undefined : this.url(path, new URL(url).search);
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
