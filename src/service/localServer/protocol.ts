import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { host, type PageRequest, type PageResponse } from '@/shell';
import { print } from '@/utils/print';
import { coursewareHeaders, coursewarePlace, coursewareRoot } from './courseware';
import { findFile } from './findFile';
import { HttpServer } from './httpServer';

/** Larger files, and parts of files, are the file server's: answers of a scheme go out whole. */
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

/** Course-ware under a scheme of its own. Before the first page. */
export function customProtocol(): void {
  host.session.handleScheme('ashvane', answer);
}
