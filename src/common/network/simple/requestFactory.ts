import type { Readable } from 'node:stream';
import { isSchool } from '@/config/schoolHosts';
import { runtimeConfig } from '@/config/runtimeConfig';
import { memoryData } from '@/data/memoryData';
import { MemoryKey } from '@/enum/storeKeys';
import { host } from '@/shell';
import { HttpLog } from '@/logger';
import { addressFor, loginCookieFor, SOURCE_KEY, sourceValue } from '../toSchool';
import { isLoginLine } from '../transport/login';
import { keepCookies } from './answerCookies';
import type { Method } from './apiInfo';
import { type Answer, ask } from './ask';

/** All of this is sent to the server, including the members that are named here. */
export interface Params {
  /** Milliseconds; 20000 when absent or 0. */
  timeout?: number;
  __headers?: Record<string, string>;
  __referer?: string;
  /** Returns the whole answer, not only its data. */
  __needres?: boolean;
  /** `data` holds the fields and files of a multipart form. */
  uploadFile?: boolean;
  data?: unknown;
  [field: string]: unknown;
}

export interface Settings {
  /** The member `data` is sent as the body. */
  stream?: boolean;
  /** The answer's body is returned as bytes. */
  noDataType?: boolean;
}

const TIMEOUT = 20_000;

const cookieText = (cookies: readonly { name: string; value: string }[]): string =>
  cookies.map(({ name, value }) => `${name}=${value}`).join('; ');

/** Returns the browser's cookies for an address as the text of a header. */
export async function getcookies(url?: string): Promise<string> {
  HttpLog.info('----urlObj----', url);
  try {
    const cookies = await host.session.cookies.get({ url: url || runtimeConfig.appHost });
    return cookieText([...cookies].reverse());
  } catch (error) {
    HttpLog.error('cookie错误', error);
    return memoryData.get(MemoryKey.cookie) ?? '';
  }
}

/**
 * Returns the login cookie. Unless the client already knows it, it comes from the browser. The browser can be asked
 * only through a page, and the start does not wait for the first one: if the login is still valid, the client knows the
 * cookie already.
 */
async function cookieFor(url: URL): Promise<string> {
  const known = await loginCookieFor(url);
  if (known) return known;
  if (!isSchool(url) || !host.session.cookies.isReady()) return '';
  const cookie = await getcookies(url.origin);
  // The pupil may have logged in meanwhile, and that cookie is newer.
  if (!memoryData.get(MemoryKey.cookie)) memoryData.set(MemoryKey.cookie, cookie);
  return memoryData.get(MemoryKey.cookie) ?? '';
}

async function send(method: Method, url: string, params: Params, settings: Settings, dataType: string) {
  const address = addressFor(url);
  const { timeout, __headers, __referer, __needres, uploadFile, data } = params;
  const cookie = await cookieFor(new URL(address));
  const headers = Object.fromEntries(Object.entries(__headers ?? {}).filter(([name]) => !/^cookie$/i.test(name)));
  HttpLog.info(`[request v2] - 端内添加流量特征 Key - [${address}] - [${SOURCE_KEY} = ${sourceValue}]`);
  const answer: Answer = await ask(address, {
    method,
    headers: {
      ...headers,
      ...(__referer && { referer: __referer }),
      ...(cookie && { cookie }),
      [SOURCE_KEY]: sourceValue,
    },
    // Pages also send numbers as text.
    timeout: Math.round(Number(timeout)) || TIMEOUT,
    ...(uploadFile && { files: (data ?? {}) as Record<string, unknown> }),
    ...(settings.stream && { body: data as Readable }),
    ...(!uploadFile && !settings.stream && { data: params }),
    ...(!settings.noDataType && { dataType }),
  });
  if (answer.status < 400) HttpLog.info('请求成功', address, answer.status);
  else HttpLog.warn('请求返回错误', address, answer.status);
  // If the request has carried the login, whoever holds that has already heard of a new one.
  const setCookie = answer.headers['set-cookie']?.filter((line) => !cookie || !isLoginLine(line));
  await keepCookies(address, setCookie);
  return __needres ? answer : answer.data;
}

/** Returns the parsed answer, whatever its status. Rejects with an empty record if there is no answer. */
const methodOf =
  (method: Method) =>
  async <Data = unknown>(
    url: string,
    params: Params = {},
    settings: Settings = {},
    dataType = 'json',
  ): Promise<Data> => {
    try {
      return (await send(method, url, params, settings, dataType)) as Data;
    } catch (error) {
      HttpLog.error('请求失败', url, error instanceof Error ? error.message : error);
      // eslint-disable-next-line @typescript-eslint/only-throw-error -- callers hand the rejection on as their answer
      throw {};
    }
  };

export const get = methodOf('get');
export const post = methodOf('post');
export const put = methodOf('put');
const remove = methodOf('delete');

export const requestFactory = { get, post, put, delete: remove };
