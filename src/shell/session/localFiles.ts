import { open, realpath, stat } from 'node:fs/promises';
import { basename, isAbsolute, join, normalize, relative, sep } from 'node:path';
import { LOCAL_HOST } from '../inBrowser/protocol';
import type { PageResponse } from '../types';

/** The browser takes answers of some 60 MB; media ask for parts, and larger files belong to the file server. */
const MOST = 32 * 1024 * 1024;

const isInside = (folder: string, path: string): boolean => {
  const way = relative(folder, path);
  return way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way);
};

/** Pages and files of the client's own folders, on a secure origin that no network has. */
export class LocalFiles {
  private readonly folders = new Map<string, string>();

  /** Makes a folder readable to pages, under its own name or another. */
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

  /** Null for an address that names no file of a served folder. */
  path(url: string): string | null {
    if (!this.isLocal(url)) return null;
    let parts: string[];
    try {
      parts = new URL(url).pathname.slice(1).split('/').map(decodeURIComponent);
    } catch {
      return null;
    }
    const folder = this.folders.get(parts[0]);
    if (folder === undefined) return null;
    const path = join(folder, ...parts.slice(1));
    return isInside(folder, path) && !path.includes('\0') ? path : null;
  }

  async answer(url: string, headers: Record<string, string>): Promise<PageResponse> {
    const path = this.path(url);
    if (path === null) return { status: 404 };
    try {
      const [real, folder] = await Promise.all([realpath(path), realpath(this.folderOf(url))]);
      // A link may not lead out of the folder.
      if (!isInside(folder, real)) return { status: 403 };
      const found = await stat(real);
      if (!found.isFile()) return { status: 404 };
      return await readPart(real, found.size, headers.Range ?? headers.range);
    } catch {
      return { status: 404 };
    }
  }

  private folderOf = (url: string): string =>
    this.folders.get(decodeURIComponent(new URL(url).pathname.split('/')[1])) ?? '';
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
