import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { PageResponse } from '../types';
import { limitConnections } from './connections';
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
/** A stranger's frame can hold all connections of the browser for minutes. What has waited meanwhile must still come. */
const KEPT_MS = 600_000;

/** The browser collects an answer within some milliseconds, unless it has no connection left. */
const PATIENCE_MS = 1000;
/** After this time the browser is given a long answer again. It may have got its connections back unnoticed. */
const CUT_OFF_MS = 60_000;
/** How many requests are remembered that their pages have given up. */
const MOST_GIVEN_UP = 10_000;
/** An answer of this size holds up the pipe for a moment, which is better than no answer. */
const MOST_IN_NEED = 8 * 1024 * 1024;

const lengthOf = ({ body = '' }: PageResponse): number => (isFilePart(body) ? body.length : Buffer.byteLength(body));

/** A player asks for all the rest of a film. If it gets less, it asks again. */
function beginningOf(answer: PageResponse): PageResponse {
  const { status, headers = {}, body } = answer;
  if (status !== 206 || !isFilePart(body) || body.length <= MOST_IN_NEED) return answer;
  const [, size] = headers['content-range'].split('/');
  const range = `bytes ${body.from}-${body.from + MOST_IN_NEED - 1}/${size}`;
  return {
    status,
    headers: { ...headers, 'content-length': String(MOST_IN_NEED), 'content-range': range },
    body: { ...body, length: MOST_IN_NEED },
  };
}

/**
 * Sends long answers to the browser past its pipe, from a server on this machine. Each has an address that nobody can
 * guess, and that is good for one request. It also has a host name of its own, because the browser opens only six
 * connections to each host, and a film keeps one for as long as it plays.
 */
export class LongAnswers {
  private readonly answers = new Map<string, PageResponse>();
  private port: Promise<number> | undefined;
  /** Players often change their mind, perhaps even before they get an answer. */
  private readonly givenUp = new Set<string>();
  /** Until then, the browser is taken to have no connection left. */
  private cutOffUntil = 0;
  /** When the browser has last collected an answer. While it does, the others only wait for their turn. */
  private collectedAt = -Infinity;

  /**
   * Returns what is to be sent through the pipe, or nothing if the answer has to go past it. While the browser has no
   * connection left, only the pipe brings a class its slides and films.
   */
  forPipe(answer: PageResponse, isFilm: boolean): PageResponse | undefined {
    const isCutOff = performance.now() < this.cutOffUntil;
    const given = isCutOff && isFilm ? beginningOf(answer) : answer;
    return lengthOf(given) > (isCutOff ? MOST_IN_NEED : MOST_IN_PIPE) ? undefined : given;
  }

  /** `request` is the browser's id. `isThere` tells whether the page that has asked is still there. */
  async addressOf(answer: PageResponse, request: string, isThere: () => boolean): Promise<string> {
    const name = `${randomBytes(16).toString('hex')}.${ANSWERS_HOST}`;
    const port = await (this.port ??= this.listen());
    this.answers.set(name, { ...answer, headers: { ...answer.headers, ...HEADERS } });
    const givenAt = performance.now();
    setTimeout(() => {
      if (this.givenUp.has(request)) this.answers.delete(name);
      const isLeft = this.answers.has(name) && this.collectedAt < givenAt;
      if (isLeft && isThere()) this.cutOffUntil = performance.now() + CUT_OFF_MS;
    }, PATIENCE_MS).unref();
    setTimeout(() => this.answers.delete(name), KEPT_MS).unref();
    return `http://${name}:${port}/`;
  }

  /** The page no longer waits for the answer to this request. */
  giveUp(request: string): void {
    this.givenUp.add(request);
    if (this.givenUp.size > MOST_GIVEN_UP) this.givenUp.delete(this.givenUp.values().next().value!);
  }

  private async listen(): Promise<number> {
    const server = createServer((request, response) => {
      const name = (request.headers.host ?? '').split(':', 1)[0];
      const answer = this.answers.get(name);
      this.answers.delete(name);
      response.setHeader('connection', 'close');
      if (!answer) return void response.writeHead(404).end();
      know(request.socket);
      this.cutOffUntil = 0;
      this.collectedAt = performance.now();
      // The answer ends the connection, and would be lost if the browser were still sending.
      request.resume().once('end', () => {
        send(answer, response).catch(() => {
          // The file or the page may be gone.
          if (response.headersSent) response.destroy();
          else response.writeHead(404).end();
        });
      });
    });
    const know = limitConnections(server);
    server.unref();
    await once(server.listen(0, '127.0.0.1'), 'listening');
    return (server.address() as AddressInfo).port;
  }
}
