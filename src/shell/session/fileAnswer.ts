// Answers with files as web servers do. The client's server for course-ware uses this, too.
import { open, realpath, stat } from 'node:fs/promises';
import type { ServerResponse } from 'node:http';
import { dirname, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { isInside } from '../system/isInside';
import type { FilePart, PageResponse } from '../types';

/** What browsers take for a file of no known type. They show no page and run no module of it. */
const UNKNOWN = 'application/octet-stream';
/** How much of a long file is read at once. */
const PIECE = 256 * 1024;

/** Decodes percent-encoded names. The browser does not encode a "%" in an address, so a single "%" stays as it is. */
export const decodePath = (path: string): string =>
  path.replace(/(?:%[0-9a-f]{2})+/gi, (encoded) => {
    try {
      return decodeURIComponent(encoded);
    } catch {
      return encoded;
    }
  });

export interface FoundFile {
  path: string;
  size: number;
}

/** Returns null if there is no such file, or if a link on its path leads out of the folder. */
export async function findInside(folder: string, path: string): Promise<FoundFile | null> {
  try {
    const [root, real] = await Promise.all([realpath(folder), realpath(path)]);
    if (!isInside(root, real)) return null;
    const found = await stat(real);
    return found.isFile() ? { path: real, size: found.size } : null;
  } catch {
    return null;
  }
}

/** Finds what a web server shows for a path: for a folder, that is the page "index.html" in it. */
async function findShown(root: string, path: string): Promise<(FoundFile & { isOfFolder: boolean }) | null> {
  const file = await findInside(root, path);
  const found = file ?? (await findInside(root, join(path, 'index.html')));
  return found && { ...found, isOfFolder: !file };
}

/**
 * Finds a file that a page names from the root of its server, as applications are built that expect to have a server of
 * their own. The file is looked for beside the page and in the folders above it. Returns its path, or null.
 */
export async function findFromRoot(root: string, page: string, way: string): Promise<string | null> {
  for (let folder = page; isInside(root, folder); folder = dirname(folder)) {
    const path = join(folder, way);
    if (isInside(folder, path) && (await findShown(root, path))) return path;
  }
  return null;
}

export const isFilePart = (body: PageResponse['body']): body is FilePart => typeof body === 'object' && 'path' in body;

/** Reads a part of a file, or less if the file has become shorter. */
export async function readPart({ path, from, length }: FilePart): Promise<Buffer> {
  const file = await open(path);
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, from);
    return buffer.subarray(0, bytesRead);
  } finally {
    await file.close();
  }
}

/** Returns the first and last byte that are asked for: undefined for the whole file, null if the range lies outside. */
function rangeIn(size: number, range = ''): [from: number, to: number] | null | undefined {
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(range) ?? [];
  // Several ranges at once get the whole file, as the standard allows.
  if (!first && !last) return undefined;
  const from = first ? Number(first) : Math.max(0, size - Number(last));
  const to = first && last ? Math.min(Number(last), size - 1) : size - 1;
  return from <= to ? [from, to] : null;
}

/** A file that is asked for. The address, the range and perhaps the path come from a page. */
export interface AskedFile {
  /** Nothing outside of this folder is sent. */
  root: string;
  path: string;
  url: string;
  range?: string;
  /** The content type if the file's name does not tell it. If it is empty, the browser looks into the file. */
  otherwise?: string;
}

/** Answers with a file, or with the part of it that is asked for. For a folder, that is the page "index.html" in it. */
export async function fileAnswer({ root, path, url, range, otherwise = UNKNOWN }: AskedFile): Promise<PageResponse> {
  const found = await findShown(root, path);
  if (!found) return { status: 404 };
  const [address] = url.split(/[?#]/, 1);
  if (found.isOfFolder && !address.endsWith('/')) {
    // The page's links are relative to its folder.
    const name = address.slice(address.lastIndexOf('/') + 1);
    return { status: 301, headers: { location: `./${name}/${url.slice(address.length)}` } };
  }
  const { size } = found;
  const part = rangeIn(size, range);
  if (part === null) return { status: 416, headers: { 'content-range': `bytes */${size}` } };
  const { mediaTypeOf } = await import('./mediaType');
  const type = (await mediaTypeOf(found.path)) ?? otherwise;
  const [from, to] = part ?? [0, size - 1];
  const body = { path: found.path, from, length: to - from + 1 };
  const headers = {
    ...(type && { 'content-type': type }),
    'accept-ranges': 'bytes',
    // Games show by it how much is loaded.
    'content-length': String(body.length),
  };
  if (!part) return { status: 200, headers, body };
  return { status: 206, headers: { ...headers, 'content-range': `bytes ${from}-${to}/${size}` }, body };
}

/** Sends an answer from a server of the client. Fails if the file cannot be read, or if the browser has gone. */
export async function send({ status, headers, body = '' }: PageResponse, response: ServerResponse): Promise<void> {
  if (!isFilePart(body)) return void response.writeHead(status, headers).end(body);
  const { path, from, length } = body;
  const file = await open(path);
  try {
    response.writeHead(status, headers);
    // A stream cannot be empty.
    if (length === 0) return void response.end();
    await pipeline(file.createReadStream({ start: from, end: from + length - 1, highWaterMark: PIECE }), response);
  } finally {
    // If the page has gone already, the stream leaves the file open.
    await file.close();
  }
}
