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

/** `isWritten`: the browser has it on disk, and it is here only to be known before the browser can be asked. */
type KeptCookie = Cookie & { isWritten?: true };

/** The browser writes its cookies late, but not later than this. */
const WRITTEN_AFTER_MS = 60_000;

/** Every cookie of a login in the browser. */
const loginCookies = async (): Promise<Cookie[]> =>
  (await host.session.cookies.get({ name: LOGIN_COOKIE })).filter(({ domain }) => isCookieDomain(domain));

/** For a login of which the browser does not know: as a page of the main site would have set it. */
function cookieOf(value: string): Cookie {
  const { hostname, protocol } = new URL(studentAppConfig._get('appHost'));
  return { name: LOGIN_COOKIE, value, domain: hostname, path: '/', secure: protocol === 'https:', httpOnly: false };
}

function giveToBrowser({ domain, ...cookie }: Cookie): Promise<void> {
  const url = `${cookie.secure ? 'https' : 'http'}://${domain.replace(/^\./, '')}${cookie.path}`;
  // A cookie of one host alone names no domain.
  return host.session.cookies.set({ ...cookie, url, ...(domain.startsWith('.') && { domain }) });
}

/**
 * The login's cookies in a file of the client's own. The client's first requests carry them before the browser can be
 * asked, and the browser gets those that it would not have after a sudden end: those it has not written yet, and those it
 * never writes. The file is for the pupil's account alone and lies outside of all that is ever uploaded.
 */
export class KeptLogin {
  private timer: NodeJS.Timeout | undefined;

  constructor(private readonly file = join(APP_USER_DATA_PATH, 'login.json')) {}

  /** `isWanted` says whether the login still stands once the browser has answered. */
  async keep(value: string, isWanted: () => boolean): Promise<void> {
    const known = (await loginCookies()).filter((cookie) => cookie.value === value);
    if (!isWanted()) return;
    const cookies = known.length > 0 ? known : [cookieOf(value)];
    this.write(cookies);
    if (known.length === 0) await giveToBrowser(cookies[0]);
    this.settleLater();
  }

  /** At a start, before the first page loads. Gives the login's value, "" when nobody is known to be signed in. */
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

  /** What the browser has written is not given to it again: the school may change it or take it back. */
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
      // Without the file nobody is signed in. The message of a damaged one would quote from it.
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') APPInitLog.error('登录状态读取失败', this.file);
      return [];
    }
  }
}

export const keptLogin = new KeptLogin();
