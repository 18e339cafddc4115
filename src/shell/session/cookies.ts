import type { Protocol } from 'devtools-protocol';
import type { Pipe } from '../browser/pipe';
import type { Cookie, CookieToSet, HostCookies } from '../types';
import { writeCookies } from './writeCookies';

const asCookie = ({
  name,
  value,
  domain,
  path,
  secure,
  httpOnly,
  sameSite,
  session,
  expires,
}: Protocol.Network.Cookie): Cookie => ({
  name,
  value,
  domain,
  path,
  secure,
  httpOnly,
  ...(sameSite && { sameSite }),
  ...(session ? {} : { expires }),
});

type Job = (session: string) => Promise<void>;

/** The pages' cookies. The browser gives them only through a living page; without one, calls wait for the next. */
export class Cookies implements HostCookies {
  private waiting: Job[] = [];
  /** Ends when all calls that have waited for a page are carried out. */
  private caughtUp: Promise<void> = Promise.resolve();

  constructor(
    private readonly pipe: Pipe,
    private readonly livingSession: () => string | null,
    private readonly profile: () => string,
    readonly store: () => string,
  ) {}

  /**
   * Called when a page exists and has loaded nothing yet. All waiting calls are carried out before it loads, and before
   * any page that comes meanwhile.
   */
  connect(session: string): Promise<void> {
    const jobs = this.waiting;
    this.waiting = [];
    return (this.caughtUp = this.caughtUp.then(async () => {
      for (const job of jobs) await job(session);
    }));
  }

  isReady = (): boolean => this.livingSession() !== null;

  get({ url, name }: { url?: string; name?: string } = {}): Promise<Cookie[]> {
    return this.withPage(async (session) => {
      const { cookies } = url
        ? await this.pipe.send('Network.getCookies', { urls: [url] }, session)
        : await this.pipe.send('Network.getAllCookies', undefined, session);
      return cookies.filter((cookie) => name === undefined || cookie.name === name).map(asCookie);
    });
  }

  set(cookie: CookieToSet): Promise<void> {
    return this.withPage(async (session) => {
      const { success } = await this.pipe.send('Network.setCookie', cookie, session);
      if (!success) throw new Error(`the browser refused the cookie ${cookie.name}`);
    });
  }

  remove(url: string, name: string): Promise<void> {
    return this.withPage(async (session) => {
      const { cookies } = await this.pipe.send('Network.getCookies', { urls: [url] }, session);
      // With the address alone, the browser would leave those that are for a whole domain.
      const own = cookies.filter((cookie) => cookie.name === name);
      await Promise.all(
        own.map(({ domain, path }) => this.pipe.send('Network.deleteCookies', { name, domain, path }, session)),
      );
    });
  }

  clear(): Promise<void> {
    return this.withPage((session) => this.pipe.send('Network.clearBrowserCookies', undefined, session));
  }

  flush(): Promise<void> {
    return this.withPage((session) => writeCookies(this.pipe, session, this.profile()));
  }

  private async withPage<T>(work: (session: string) => Promise<T>): Promise<T> {
    const session = this.livingSession();
    if (session === null) return new Promise((done, fail) => this.waiting.push((next) => work(next).then(done, fail)));
    try {
      return await work(session);
    } catch (error) {
      // The page has ended before it answered. Another page knows the same cookies.
      if (this.pipe.closed || this.livingSession() === session) throw error;
      return this.withPage(work);
    }
  }
}
