import { runtimeConfig } from '@/config/runtimeConfig';
import { memoryData } from '@/data/memoryData';
import { MemoryKey } from '@/enum/storeKeys';
import { type Cookie, type CookieToSet, host } from '@/shell';
import { CookieLog, redact } from '@/logger';
import { errorJson } from '@/utils/errors';

const json = (value: unknown): string => JSON.stringify(redact(value));

/** The browser's cookies. No call fails: callers get errors as results. */
export class SessionCookies {
  /**
   * Returns the cookies that a request to the address would carry and that fit the filter, or the error if they cannot
   * be read.
   */
  async get(url: string, params: Partial<Cookie> = {}): Promise<Cookie[] | Error> {
    CookieLog.info('获取cookie url:', url, 'params:', json(params));
    const filter = Object.entries(params);
    try {
      const cookies = await host.session.cookies.get({ url });
      return cookies.filter((cookie) => filter.every(([name, value]) => cookie[name as keyof Cookie] === value));
    } catch (error) {
      CookieLog.error('获取cookie失败 url:', url, 'params:', json(params), errorJson(error));
      return error instanceof Error ? error : new Error(String(error));
    }
  }

  /** @offered */
  async set(details: CookieToSet): Promise<boolean> {
    try {
      await host.session.cookies.set(details);
      CookieLog.info('设置cookie', json(details));
      return true;
    } catch (error) {
      CookieLog.error('设置cookie失败', json(details), errorJson(error));
      return false;
    }
  }

  /** @offered */
  async remove(url: string, name: string): Promise<boolean> {
    try {
      await host.session.cookies.remove(url, name);
      CookieLog.info(`移除cookie成功 url:${url}, name:${name}`);
      return true;
    } catch (error) {
      CookieLog.info(`移除cookie失败 url:${url}, name:${name}, 错误详情:${errorJson(error)}`);
      return false;
    }
  }

  /** Writes the cookies to the disk. The browser does the same by itself, within half a minute. @offered */
  flushStore(): void {
    host.session.cookies.flush().catch((error: unknown) => CookieLog.error('保存cookie失败', errorJson(error)));
  }
}

export const sessionCookies = new SessionCookies();

/** Returns the browser's cookies for an address as the text of a header. */
export async function getCookies(url = runtimeConfig.appHost): Promise<string> {
  const cookies = await sessionCookies.get(url);
  if (cookies instanceof Error) return memoryData.get(MemoryKey.cookie) ?? '';
  return cookies.map(({ name, value }) => `${name}=${value}`).join('; ');
}
