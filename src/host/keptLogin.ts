import { readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { APP_USER_DATA_PATH } from '@/config/paths';
import { LOGIN_COOKIE } from '@/common/network/transport/login';
import { isCookieDomain } from '@/config/schoolHosts';
import { studentAppConfig } from '@/config/studentAppConfig';
import { replaceFile } from '@/data/replaceFile';
import { type Cookie, type CookieToSet, host } from '@/shell';
import { removalSync } from '@/shell/system/disk';
import { APPInitLog } from '@/logger';

/** `writtenTo` names the store on the disk to which the browser has written the cookie. */
type KeptCookie = Cookie & { writtenTo?: string };

/** The browser writes its cookies late, but not later than this. */
const WRITTEN_AFTER_MS = 60_000;

/** The browser lets no cookie live longer than this. */
const LONGEST_LIFE_S = 400 * 86_400;

/**
 * If the clock is years behind, as with an empty battery, the browser would end the cookie as soon as the clock is right.
 * Without an end, the cookie lives as long as the browser runs, and each start gives it back.
 */
const outlivingClock = (cookie: Cookie): Cookie =>
  (cookie.expires ?? 0) > Date.now() / 1000 + LONGEST_LIFE_S ? { ...cookie, expires: undefined } : cookie;

/** Returns every login cookie that the browser has. */
const loginCookies = async (): Promise<Cookie[]> =>
  (await host.session.cookies.get({ name: LOGIN_COOKIE })).filter(({ domain }) => isCookieDomain(domain));

/** Makes the cookie of a login that the browser does not know, as a page of the main site would have set it. */
function cookieOf(value: string): Cookie {
  const { hostname, protocol } = new URL(studentAppConfig._get('appHost'));
  return { name: LOGIN_COOKIE, value, domain: hostname, path: '/', secure: protocol === 'https:', httpOnly: false };
}

function giveToBrowser({ domain, ...cookie }: Cookie): Promise<void> {
  const url = `${cookie.secure ? 'https' : 'http'}://${domain.replace(/^\./, '')}${cookie.path}`;
  // A cookie for a single host must not name a domain.
  return host.session.cookies.set({ ...cookie, url, ...(domain.startsWith('.') && { domain }) });
}

/** Whether the browser sends cookies of this domain to the host. Without a dot, the domain is a single host. */
const isFor = (domain: string, host: string): boolean =>
  domain.startsWith('.') ? `.${host}`.endsWith(domain) : domain === host;

const mainHost = (): string => new URL(studentAppConfig._get('appHost')).hostname;

/**
 * Keeps the login's cookies in a file of the client's own. At a start, the first requests need them before the browser
 * can be asked. After a sudden end, the browser gets back the cookies that it has lost: those that it had not written
 * yet, and those that it never writes. Another browser gets all of them. Only the pupil's own account may read the file,
 * and it is never uploaded.
 */
export class KeptLogin {
  private timer: NodeJS.Timeout | undefined;

  constructor(private readonly file = join(APP_USER_DATA_PATH, 'login.json')) {}

  /** `isWanted` tells, once the browser has answered, whether the login is still valid. */
  async keep(value: string, isWanted: () => boolean): Promise<void> {
    const known = (await loginCookies()).filter((cookie) => cookie.value === value);
    if (!isWanted()) return;
    const cookies = known.length > 0 ? known : [cookieOf(value)];
    this.write(cookies);
    if (known.length === 0) await giveToBrowser(cookies[0]);
    this.settleLater();
  }

  /** Call this at the start, before the first page loads. Returns the login's value, or "" if nobody is signed in. */
  restore(): string {
    const cookies = this.read();
    const store = host.session.cookies.store();
    for (const { writtenTo, ...cookie } of cookies) {
      if (store && writtenTo === store) continue;
      giveToBrowser(outlivingClock(cookie)).catch((error: Error) =>
        APPInitLog.error('登录状态恢复失败', error.message),
      );
    }
    this.settleLater();
    return cookies[0]?.value ?? '';
  }

  /**
   * Carries on what an answer of the school has done to the login. The browser has changed only the cookie that the
   * answer names. The login can also lie beside it: for the school's other domains, or where the client has put it.
   * Returns the login's value from now on, "" for none.
   */
  async follow(login: string, answered: CookieToSet, isWanted: () => boolean): Promise<string> {
    const cookies = await loginCookies();
    if (!isWanted()) return login;
    const present = cookies.filter(({ value }) => value === login);
    if ((answered.expires ?? Infinity) * 1000 <= Date.now()) return this.end(login, answered, present);
    const { value } = answered;
    const fresh = cookies.filter((cookie) => cookie.value === value);
    // The browser has refused the cookie, or a later answer has replaced it already.
    if (fresh.length === 0 || value === login) return login;
    const renewed = present.map((cookie) => ({ ...cookie, value }));
    // The file comes first, since the pupil may sign out while the browser is busy.
    this.write([...fresh, ...renewed]);
    this.settleLater();
    await Promise.all(renewed.map(giveToBrowser));
    return value;
  }

  /** Ends the login in the domain that the answer names. The client's own login is that of the main site. */
  private async end(login: string, { url, domain, path }: CookieToSet, present: Cookie[]): Promise<string> {
    const { hostname } = new URL(url);
    const scope = domain ?? hostname;
    if (!isFor(scope, hostname)) return login;
    const ended = present.filter((cookie) => cookie.path === path && isFor(scope, cookie.domain.replace(/^\./, '')));
    const left = present.filter((cookie) => !ended.includes(cookie));
    const isOver = left.every((cookie) => isFor(scope, mainHost()) && !isFor(cookie.domain, mainHost()));
    if (isOver) this.forget();
    await Promise.all(ended.map((cookie) => giveToBrowser({ ...cookie, expires: 1 })));
    return isOver ? '' : login;
  }

  forget(): void {
    clearTimeout(this.timer);
    rmSync(this.file, removalSync);
  }

  private settleLater(): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => void this.settle().catch(() => {}), WRITTEN_AFTER_MS).unref();
  }

  /** Marks what the browser has written. The browser does not get this again: the school may change or end it. */
  private async settle(): Promise<void> {
    const cookies = await loginCookies();
    if (cookies.length === 0) return this.forget();
    const writtenTo = host.session.cookies.store();
    this.write(cookies.map((cookie) => (cookie.expires === undefined ? cookie : { ...cookie, writtenTo })));
  }

  private write(cookies: KeptCookie[]): void {
    try {
      replaceFile(this.file, JSON.stringify(cookies));
    } catch (error) {
      APPInitLog.error('登录状态保存失败', (error as Error).message);
    }
  }

  private read(): KeptCookie[] {
    try {
      const cookies = JSON.parse(readFileSync(this.file, 'utf8')) as KeptCookie[];
      return cookies.filter(({ name, domain }) => name === LOGIN_COOKIE && typeof domain === 'string');
    } catch (error) {
      // Without the file nobody is signed in. If it is damaged, the error's message would quote from it.
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') APPInitLog.error('登录状态读取失败', this.file);
      return [];
    }
  }
}

export const keptLogin = new KeptLogin();
