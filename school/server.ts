// One server on a loopback port, which provides all of the school's services.
import { createServer as createPlainServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { createServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { resolve } from 'node:path';
import { TLSSocket } from 'node:tls';
import { type Answer, type Answerer, type Matcher, type SchoolRequest, matches, send } from './answers';
import { demoClass } from './class';
import { schoolIdentity } from './identity';
import { liveAnswer, LiveService, liveSockets } from './live';
import { type HostName, hosts } from './names';
import { passportRoutes } from './passport';
import { Passport, type TextMessage } from './passport/Passport';
import { plainOrSecure } from './plainOrSecure';
import { writeRuntimeFile } from './runtime';
import { services } from './services';
import { marks } from './services/marks';
import type { Route } from './services/route';

export interface SchoolOptions {
  /** If 0 or absent, any free port is used. */
  port?: number;
  /** Whether `requests` is filled. In a school that runs for days it would grow without end. */
  record?: boolean;
  /** Where key and certificate are kept. */
  identityFolder?: string;
  /** Gets the text messages that would go to the pupil's phone. */
  onText?: (text: TextMessage) => void;
}

export interface School {
  readonly port: number;
  /** The server's certificate, PEM. */
  readonly certificate: string;
  /** Every request so far, in order of arrival. Empty it (`length = 0`) to start afresh. */
  readonly requests: SchoolRequest[];
  /** The service behind the long connection. */
  readonly live: LiveService;
  /** The accounts, with the codes that were sent. */
  readonly passport: Passport;
  /** Resolves with the first matching request, whether it has already arrived or is still to come. */
  waitFor(matcher: Matcher, timeoutMs?: number): Promise<SchoolRequest>;
  /** Changes the answer to matching requests. The latest call comes first. The returned function undoes the change. */
  answer(matcher: Matcher, answer: Answer | Answerer): () => void;
  /** Writes a runtime.json for a client of this school, and returns its path. */
  runtimeFile(folder: string, extra?: Record<string, unknown>): Promise<string>;
  url(host: HostName, path?: string): string;
  close(): Promise<void>;
}

async function read(request: IncomingMessage): Promise<SchoolRequest> {
  const chunks: Buffer[] = [];
  for await (const chunk of request) chunks.push(chunk as Buffer);
  const [path = '/', ...query] = (request.url ?? '/').split('?');
  const host = (request.headers.host ?? '').replace(/:\d+$/, '').toLowerCase();
  const scheme = request.socket instanceof TLSSocket ? 'https' : 'http';
  return {
    host,
    method: request.method ?? 'GET',
    path,
    query: Object.fromEntries(new URLSearchParams(query.join('?'))),
    url: `${scheme}://${host}${request.url}`,
    headers: request.headers,
    body: Buffer.concat(chunks),
    time: Date.now(),
  };
}

async function serviceAnswer(routes: readonly Route[], request: SchoolRequest): Promise<Answer> {
  const route = routes.find((candidate) => matches(candidate, request));
  const answer = await route?.answer(request);
  return answer ?? { status: 404, headers: { 'content-type': 'text/plain' }, body: `Not here: ${request.url}` };
}

export async function startSchool(options: SchoolOptions = {}): Promise<School> {
  const identity = await schoolIdentity(resolve(options.identityFolder ?? '.local/school'));
  const requests: SchoolRequest[] = [];
  const live = new LiveService(options.record !== false);
  const passport = new Passport(options.onText);
  const routes = [...demoClass(live), ...passportRoutes(passport), ...marks(), ...services];
  const waiting = new Set<(request: SchoolRequest) => void>();
  const otherwise: { matcher: Matcher; answerer: Answerer }[] = [];

  async function answerTo(request: SchoolRequest): Promise<Answer> {
    for (const { matcher, answerer } of [...otherwise]) {
      const answer = matches(matcher, request) ? await answerer(request) : undefined;
      if (answer) return answer;
    }
    return liveAnswer(live, request) ?? serviceAnswer(routes, request);
  }

  async function handle(incoming: IncomingMessage, response: ServerResponse): Promise<void> {
    const request = await read(incoming).catch(() => null);
    // The client has closed the connection before the request was complete.
    if (!request) return;
    if (options.record !== false) requests.push(request);
    for (const tell of [...waiting]) tell(request);
    const answer = await answerTo(request).catch((error: unknown): Answer => {
      console.error(`The school failed at ${request.method} ${request.url}:`, error);
      return { status: 500, headers: { 'content-type': 'text/plain' }, body: String(error) };
    });
    await send(answer, response);
  }

  const listener = (incoming: IncomingMessage, response: ServerResponse) => void handle(incoming, response);
  const secure = createServer({ key: identity.secret, cert: identity.secret }, listener);
  const plain = createPlainServer(listener);
  for (const one of [plain, secure]) one.on('upgrade', liveSockets(live));
  const { server, close } = plainOrSecure(plain, secure);
  await new Promise<void>((done, fail) => {
    server.once('error', fail).listen(options.port ?? 0, '127.0.0.1', done);
  });
  const { port } = server.address() as AddressInfo;

  return {
    port,
    certificate: identity.certificate,
    requests,
    live,
    passport,
    waitFor(matcher, timeoutMs = 30_000) {
      const present = requests.find((request) => matches(matcher, request));
      if (present) return Promise.resolve(present);
      return new Promise((done, fail) => {
        const tell = (request: SchoolRequest) => {
          if (!matches(matcher, request)) return;
          clearTimeout(timer);
          waiting.delete(tell);
          done(request);
        };
        const timer = setTimeout(() => {
          waiting.delete(tell);
          const seen = requests.slice(-20).map((request) => `\n  ${request.method} ${request.url}`);
          fail(new Error(`No such request within ${timeoutMs} ms. The last ones were:${seen.join('')}`));
        }, timeoutMs);
        waiting.add(tell);
      });
    },
    answer(matcher, answer) {
      const entry = { matcher, answerer: typeof answer === 'function' ? answer : () => answer };
      otherwise.unshift(entry);
      return () => {
        const index = otherwise.indexOf(entry);
        if (index >= 0) otherwise.splice(index, 1);
      };
    },
    runtimeFile: (folder, extra) => writeRuntimeFile(folder, { port, certificate: identity.certificate }, extra),
    url: (host, path = '/') => `https://${hosts[host]}${path}`,
    close,
  };
}
