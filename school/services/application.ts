import { readFile } from 'node:fs/promises';
import { basename, resolve } from 'node:path';
import { contentType } from 'mime-types';
import type { Answer } from '../answers';
import type { Route } from './route';

interface Application {
  /** The folder of the built application. */
  folder: string;
  host: string;
  /** The path below which it is served, with a "/" at both ends. */
  base: string;
  /** Its pages, and the other files that keep their names, by their names below that path. */
  pages: Record<string, string>;
}

async function file(path: string, caching: string): Promise<Answer> {
  const body = await readFile(path).catch(() => null);
  if (!body) return { status: 404, body: `Not built: ${basename(path)}` };
  return { body, headers: { 'content-type': contentType(basename(path)) || '', 'cache-control': caching } };
}

/**
 * Serves a page application like a web server. Browsers may keep the files that are named after their content, but ask
 * for its pages each time.
 */
export function application({ folder, host, base, pages }: Application): Route[] {
  const built: Route = {
    host,
    method: 'GET',
    path: new RegExp(`^${base}built/[\\w.-]+$`),
    answer: ({ path }) => file(resolve(folder, path.slice(base.length)), 'max-age=31536000, immutable'),
  };
  const named = Object.entries(pages).map(([name, page]): Route => ({
    host,
    method: 'GET',
    path: base + name,
    answer: () => file(resolve(folder, page), 'no-cache'),
  }));
  return [...named, built];
}
