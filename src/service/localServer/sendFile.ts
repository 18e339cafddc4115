import type { IncomingHttpHeaders, IncomingMessage, ServerResponse } from 'node:http';
import { send } from '@/shell/session/fileAnswer';
import { coursewareAnswer, coursewareHeaders, coursewareRoot } from './courseware';

/** Answers the browser's question whether a page may send more than a simple request. */
function allow(headers: IncomingHttpHeaders, response: ServerResponse): void {
  const wanted = headers['access-control-request-headers'];
  if (wanted) response.setHeader('Access-Control-Allow-Headers', wanted);
  response.writeHead(204, coursewareHeaders).end();
}

/** Sends course-ware to a page, whatever the request's method is. Without the server's key, `path` is undefined. */
export async function answerPage(
  path: string | undefined,
  { method, headers }: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  if (path === undefined) return void response.writeHead(404).end();
  if (method === 'OPTIONS' && headers['access-control-request-method']) return allow(headers, response);
  const asked = { url: path, range: headers.range };
  await send(await coursewareAnswer(coursewareRoot, path.split('?')[0], asked), response);
}
