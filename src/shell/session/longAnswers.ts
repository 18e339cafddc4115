import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { PageResponse } from '../types';
import { isFilePart, send } from './fileAnswer';

/** All names below it lead to this machine: see `browser/switches.ts`. */
export const ANSWERS_HOST = 'answers.localhost';

/** The pipe takes a millisecond for an answer of this size, and a class that waits behind hundreds of them is late. */
const MOST_IN_PIPE = 64 * 1024;
const HEADERS = {
  // The browser would keep the answer under its own address here, and never ask for it again.
  'cache-control': 'no-store',
  // Some pages demand this of other hosts, and to the browser the answer comes from one.
  'cross-origin-resource-policy': 'cross-origin',
};
/** The browser collects an answer at once, or never, if its page has gone. */
const KEPT_MS = 60_000;

export const isLong = ({ body = '' }: PageResponse): boolean =>
  (isFilePart(body) ? body.length : Buffer.byteLength(body)) > MOST_IN_PIPE;

/**
 * Sends long answers to the browser past its pipe, from a server on this machine. Each has an address that nobody can
 * guess, and that is good for one request. It also has a host name of its own, because the browser opens only six
 * connections to each host, and a film keeps one for as long as it plays.
 */
export class LongAnswers {
  private readonly answers = new Map<string, PageResponse>();
  private port: Promise<number> | undefined;

  async addressOf(answer: PageResponse): Promise<string> {
    const name = `${randomBytes(16).toString('hex')}.${ANSWERS_HOST}`;
    const port = await (this.port ??= this.listen());
    this.answers.set(name, { ...answer, headers: { ...answer.headers, ...HEADERS } });
    setTimeout(() => this.answers.delete(name), KEPT_MS).unref();
    return `http://${name}:${port}/`;
  }

  private async listen(): Promise<number> {
    const server = createServer((request, response) => {
      const name = (request.headers.host ?? '').split(':', 1)[0];
      const answer = this.answers.get(name);
      this.answers.delete(name);
      response.setHeader('connection', 'close');
      if (!answer) return void response.writeHead(404).end();
      // The answer ends the connection, and would be lost if the browser were still sending.
      request.resume().once('end', () => {
        send(answer, response).catch(() => {
          // The file or the page may be gone.
          if (response.headersSent) response.destroy();
          else response.writeHead(404).end();
        });
      });
    });
    server.unref();
    await once(server.listen(0, '127.0.0.1'), 'listening');
    return (server.address() as AddressInfo).port;
  }
}
