import type { Protocol } from 'devtools-protocol';
import type { Pipe } from '../browser/pipe';
import type { Emitter } from '../events';
import type { Targets } from '../targets';
import type { SessionEvents } from '../types';
import type { Asker, Paused } from './askers';
import type { Cookies } from './cookies';
import { nameOf, pairsOf, parseSetCookie } from './setCookie';

type Headers = Protocol.Network.Headers;

/** A limit is needed because the browser does not report the end of some requests: those of pages that are gone. */
const MOST_CARRIED = 1000;

const isSecure = (url: string): boolean => url.startsWith('https:');
const originOf = (url: string): string => new URL(url).origin;

export const valueOf = (headers: Headers, wanted: string): string | undefined =>
  Object.entries(headers).find(([name]) => name.toLowerCase() === wanted)?.[1];

const without = (headers: Headers, ...names: string[]): Headers =>
  Object.fromEntries(Object.entries(headers).filter(([name]) => !names.includes(name.toLowerCase())));

interface Carried {
  /** The cookies that the request had for the host that the page has asked. */
  cookie: string;
  isSecure: boolean;
  /** The page's own "Authorization" header, good for the host that was asked and the one that answers instead. */
  proof?: { authorization: string; origins: string[] };
  /** The cookies that the last answer sets, one in each line. */
  set: string;
}

/**
 * Carries cookies and "Authorization" for requests that the client sends to another host without the page's knowledge.
 * The page asks its own host, and to the browser the other host is foreign: it would neither get cookies nor set any.
 * So the client does both, but only among the hosts whose documents may speak to it. No other host gets any of this.
 */
export class Moves {
  private readonly carried = new Map<string, Carried>();

  constructor(
    pipe: Pipe,
    private readonly targets: Targets,
    private readonly cookies: Cookies,
    private readonly events: Emitter<SessionEvents>,
  ) {
    // Only this notice tells which cookies an answer sets.
    pipe.on('Network.responseReceivedExtraInfo', ({ requestId, headers }) => {
      const carried = this.carried.get(requestId);
      if (carried) carried.set = valueOf(headers, 'set-cookie') ?? '';
    });
    pipe.on('Network.loadingFinished', ({ requestId }) => this.carried.delete(requestId));
    pipe.on('Network.loadingFailed', ({ requestId }) => this.carried.delete(requestId));
  }

  /** Returns the request as it is sent to the other address. */
  async move(paused: Paused, url: string): Promise<Paused> {
    const { request, networkId, asker } = paused;
    const next = { ...paused, request: { ...request, url } };
    const referrer = this.referrerFor(request, url);
    const headers = { ...without(request.headers, 'referer'), ...(referrer && { Referer: referrer }) };
    const isForeign = !this.targets.isSchool(url);
    if (isForeign || !this.targets.isSchool(request.url)) {
      next.request.headers = without(headers, 'cookie', ...(isForeign ? ['authorization'] : []));
      return next;
    }
    next.request.headers = headers;
    if (!networkId || !(await this.hasCredentials(request, asker))) return next;
    const authorization = valueOf(request.headers, 'authorization');
    this.carry(networkId, {
      cookie: request.headers.Cookie ?? '',
      isSecure: isSecure(request.url),
      ...(authorization && { proof: { authorization, origins: [request.url, url].map(originOf) } }),
      set: '',
    });
    return this.withCookies(next);
  }

  /** Adds the cookies to a carried request, also after a server has redirected it. */
  async withCookies(paused: Paused): Promise<Paused> {
    const { request, networkId = '' } = paused;
    const carried = this.carried.get(networkId);
    if (!carried) return paused;
    if (!this.targets.isSchool(request.url) || (carried.isSecure && !isSecure(request.url))) {
      // A stranger must not be able to send the request back with the pupil's login.
      this.carried.delete(networkId);
      return paused;
    }
    const own = (await this.cookies.get({ url: request.url })).map(({ name, value }) => `${name}=${value}`);
    const names = new Set(own.map(nameOf));
    const Cookie = [...own, ...pairsOf(carried.cookie).filter((pair) => !names.has(nameOf(pair)))].join('; ');
    // The browser does not know that another host answers for the page's own, and drops the header when a server
    // redirects the request between the two. So it is set again for these two.
    if (!carried.proof?.origins.includes(originOf(request.url))) carried.proof = undefined;
    const headers = {
      ...without(request.headers, 'cookie', ...(carried.proof ? ['authorization'] : [])),
      ...(Cookie && { Cookie }),
      ...(carried.proof && { Authorization: carried.proof.authorization }),
    };
    return { ...paused, request: { ...request, headers } };
  }

  isCarried = ({ networkId = '' }: Paused): boolean => this.carried.has(networkId);

  /** Stores the cookies before the page gets the answer, since the page may go on with the login that they hold. */
  async answered({ networkId = '', request }: Paused): Promise<void> {
    const { set = '', cookie = '' } = this.carried.get(networkId) ?? {};
    const lines = set.split('\n').filter(Boolean);
    if (lines.length === 0) return;
    await Promise.allSettled(lines.map((line) => this.cookies.set(parseSetCookie(request.url, line))));
    this.events.emit('cookies', request.url, lines, cookie);
  }

  private carry(id: string, carried: Carried): void {
    if (this.carried.size >= MOST_CARRIED) this.carried.delete(this.carried.keys().next().value!);
    this.carried.set(id, carried);
  }

  /** Whether the page wants cookies to be sent. It does for its own host, unless it has turned them off. */
  private async hasCredentials({ headers, url }: Protocol.Network.Request, asker?: Asker): Promise<boolean> {
    if (headers.Cookie) return true;
    if (asker?.origin !== new URL(url).origin) return false;
    return (await this.cookies.get({ url })).length === 0;
  }

  /** Returns the referrer that the page's policy allows. The browser drops a referrer that is longer than that. */
  private referrerFor({ headers, referrerPolicy }: Protocol.Network.Request, url: string): string | undefined {
    const referrer = valueOf(headers, 'referer');
    if (!referrer || !referrerPolicy.endsWith('when-cross-origin')) return referrer;
    const { origin } = new URL(referrer);
    return origin === new URL(url).origin ? referrer : `${origin}/`;
  }
}
