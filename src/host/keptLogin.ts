import { readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { APP_USER_DATA_PATH } from '@/config/paths';
import { isCookieDomain } from '@/config/schoolHosts';
import { studentAppConfig } from '@/config/studentAppConfig';
import { replaceFile } from '@/data/replaceFile';
import { type Cookie, host } from '@/shell';
import { removalSync } from '@/shell/system/disk';
import { APPInitLog } from '@/logger';

export const LOGIN_COOKIE = 'RAVOZO';

/** `isWritten` means that the browser has the cookie on disk. The client then only reads it before it can ask there. */
type KeptCookie = Cookie & { isWritten?: true };

/** The browser writes its cookies late, but not later than this. */
const WRITTEN_AFTER_MS = 60_000;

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

/**
 * Keeps the login's cookies in a file of the client's own. At a start, the first requests need them before the browser
 * can be asked. After a sudden end, the browser gets back the cookies that it has lost: those that it had not written
 * yet, and those that it never writes. Only the pupil's own account may read the file, and it is never uploaded.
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
    for (const { isWritten, ...cookie } of cookies) {
      if (isWritten) continue;
      giveToBrowser(cookie).catch((error: Error) => APPInitLog.error('登录状态恢复失败', error.message));
    }
    this.settleLater();
    return cookies[0]?.value ?? '';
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
    if (cookies.length === 0) this.forget();
    else this.write(cookies.map((cookie) => (cookie.expires === undefined ? cookie : { ...cookie, isWritten: true })));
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
