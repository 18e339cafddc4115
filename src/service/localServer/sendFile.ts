import { createReadStream } from 'node:fs';
import type { IncomingHttpHeaders, IncomingMessage, ServerResponse } from 'node:http';
import { pipeline } from 'node:stream/promises';
import { coursewareHeaders, coursewareRoot } from './courseware';
import { findFile, type FoundFile } from './findFile';

/** Returns the first and last byte to send: of the whole file without a range, and null if the range lies outside. */
function partOf(size: number, range: string | undefined): { start: number; end: number; isPart: boolean } | null {
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(range ?? '') ?? [];
  // Several ranges at once get the whole file, as the standard allows.
  if (!first && !last) return { start: 0, end: size - 1, isPart: false };
  const start = first ? Number(first) : Math.max(0, size - Number(last));
  const end = first && last ? Math.min(Number(last), size - 1) : size - 1;
  return start <= end ? { start, end, isPart: true } : null;
}

async function send({ path, size }: FoundFile, range: string | undefined, response: ServerResponse): Promise<void> {
  response.setHeader('Accept-Ranges', 'bytes');
  const part = partOf(size, range);
  if (!part) {
    response.writeHead(416, { 'Content-Range': `bytes */${size}` }).end();
    return;
  }
  const { start, end, isPart } = part;
  response.setHeader('Content-Length', end - start + 1);
  if (isPart) response.setHeader('Content-Range', `bytes ${start}-${end}/${size}`);
  response.writeHead(isPart ? 206 : 200);
  if (size === 0) response.end();
  else await pipeline(createReadStream(path, { start, end }), response);
}

/** Answers the browser's question whether a page may send more than a simple request. */
function allow(headers: IncomingHttpHeaders, response: ServerResponse): void {
  const wanted = headers['access-control-request-headers'];
  if (wanted) response.setHeader('Access-Control-Allow-Headers', wanted);
  response.writeHead(204).end();
}

/** Sends course-ware to a page, whatever the request's method is. Without the server's key, `path` is undefined. */
export async function answerPage(
  path: string | undefined,
  { method, headers }: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  if (path === undefined) return void response.writeHead(404).end();
  for (const [name, value] of Object.entries(coursewareHeaders(path))) response.setHeader(name, value);
  if (method === 'OPTIONS' && headers['access-control-request-method']) return allow(headers, response);
  const file = await findFile(coursewareRoot, path.split('?')[0]);
  if (file) await send(file, headers.range, response);
  else response.writeHead(404).end();
}
