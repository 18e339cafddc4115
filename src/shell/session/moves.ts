import type { Protocol } from 'devtools-protocol';
import type { Notice, Pipe } from '../browser/pipe';
import type { Targets } from '../targets';
import type { Cookies } from './cookies';
import { parseSetCookie } from './setCookie';

export type Paused = Notice<'Fetch.requestPaused'>;
type Headers = Protocol.Network.Headers;

/** Requests whose end the browser never tells: those of pages that went meanwhile. */
const MOST_CARRIED = 1000;

const pairsOf = (cookie = ''): string[] => cookie.split(/;\s*/).filter(Boolean);
const nameOf = (pair: string): string => pair.split('=', 1)[0];
const isSecure = (url: string): boolean => url.startsWith('https:');
const originOf = (url: string): string => new URL(url).origin;

export const valueOf = (headers: Headers, wanted: string): string | undefined =>
  Object.entries(headers).find(([name]) => name.toLowerCase() === wanted)?.[1];

const without = (headers: Headers, ...names: string[]): Headers =>
  Object.fromEntries(Object.entries(headers).filter(([name]) => !names.includes(name.toLowerCase())));

interface Carried {
  /** What the request had for the page's own host. */
  cookie: string;
  isSecure: boolean;
  /** The page's own proof of who asks, and where it is good: the host that was asked, and the one that answers for it. */
  proof?: { authorization: string; origins: string[] };
  /** What the last answer sets, one cookie a line. */
  set: string;
}

/**
 * What goes along with a request that is sent elsewhere without its page's knowledge. A page asks its own host, and to the
 * browser the other one is foreign: it would neither get cookies nor set any. Among the entitled hosts the client carries
 * them, both ways; no other host gets them, nor the page's own proof of who asks.
 */
export class Moves {
  private readonly carried = new Map<string, Carried>();

  constructor(
    private readonly pipe: Pipe,
    private readonly targets: Targets,
    private readonly cookies: Cookies,
  ) {
    pipe.on('Network.loadingFinished', ({ requestId }) => this.carried.delete(requestId));
    pipe.on('Network.loadingFailed', ({ requestId }) => this.carried.delete(requestId));
  }

  /** The request as it leaves for another address. */
  async move(paused: Paused, url: string): Promise<Paused> {
    const { request, networkId, frameId } = paused;
    const next = { ...paused, request: { ...request, url } };
    const referrer = this.referrerFor(request, url);
    const headers = { ...without(request.headers, 'referer'), ...(referrer && { Referer: referrer }) };
    const isForeign = !this.targets.isEntitled(url);
    if (isForeign || !this.targets.isEntitled(request.url)) {
      next.request.headers = without(headers, 'cookie', ...(isForeign ? ['authorization'] : []));
      return next;
    }
    next.request.headers = headers;
    if (!networkId || !(await this.hasCredentials(request, frameId))) return next;
    const authorization = valueOf(request.headers, 'authorization');
    this.carry(networkId, {
      cookie: request.headers.Cookie ?? '',
      isSecure: isSecure(request.url),
      ...(authorization && { proof: { authorization, origins: [request.url, url].map(originOf) } }),
      set: '',
    });
    return this.withCookies(next);
  }

  /** A request that is being carried and that a server has sent on has its cookies there, too. */
  async withCookies(paused: Paused): Promise<Paused> {
    const { request, networkId = '' } = paused;
    const carried = this.carried.get(networkId);
    if (!carried) return paused;
    if (!this.targets.isEntitled(request.url) || (carried.isSecure && !isSecure(request.url))) {
      // A stranger must not lead it back with the login.
      this.carried.delete(networkId);
      return paused;
    }
    const own = (await this.cookies.get({ url: request.url })).map(({ name, value }) => `${name}=${value}`);
    const names = new Set(own.map(nameOf));
    const Cookie = [...own, ...pairsOf(carried.cookie).filter((pair) => !names.has(nameOf(pair)))].join('; ');
    // The browser takes the one for the other, and drops the proof when a server sends the request on between them.
    if (!carried.proof?.origins.includes(originOf(request.url))) carried.proof = undefined;
    const headers = {
      ...without(request.headers, 'cookie', ...(carried.proof ? ['authorization'] : [])),
      ...(Cookie && { Cookie }),
      ...(carried.proof && { Authorization: carried.proof.authorization }),
    };
    return { ...paused, request: { ...request, headers } };
  }

  isCarried = ({ networkId = '' }: Paused): boolean => this.carried.has(networkId);

  /** Before the page hears of the answer, since it may go on with the login that the answer brings. */
  async answered({ networkId = '', request }: Paused): Promise<void> {
    const lines = this.carried.get(networkId)?.set.split('\n').filter(Boolean) ?? [];
    await Promise.allSettled(lines.map((line) => this.cookies.set(parseSetCookie(request.url, line))));
  }

  private carry(id: string, carried: Carried): void {
    if (this.carried.size >= MOST_CARRIED) this.carried.delete(this.carried.keys().next().value!);
    if (this.carried.size === 0) this.listen();
    this.carried.set(id, carried);
  }

  /** The browser tells what an answer sets just before the answer itself, and only here. It is a notice for each file. */
  private listen(): void {
    const stop = this.pipe.on('Network.responseReceivedExtraInfo', ({ requestId, headers }) => {
      const carried = this.carried.get(requestId);
      if (carried) carried.set = valueOf(headers, 'set-cookie') ?? '';
      else if (this.carried.size === 0) stop();
    });
  }

  /** As the page has asked: always for its own host, unless it wants none. */
  private async hasCredentials({ headers, url }: Protocol.Network.Request, frameId: string): Promise<boolean> {
    if (headers.Cookie) return true;
    if (this.targets.documents.ofFrame(frameId)?.origin !== new URL(url).origin) return false;
    return (await this.cookies.get({ url })).length === 0;
  }

  /** The browser drops a whole address that the page's policy keeps from other hosts. */
  private referrerFor({ headers, referrerPolicy }: Protocol.Network.Request, url: string): string | undefined {
    const referrer = valueOf(headers, 'referer');
    if (!referrer || !referrerPolicy.endsWith('when-cross-origin')) return referrer;
    const { origin } = new URL(referrer);
    return origin === new URL(url).origin ? referrer : `${origin}/`;
  }
}
