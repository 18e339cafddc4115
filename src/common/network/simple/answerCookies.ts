import { isSchool, runtimeConfig } from '@/config';
import { host } from '@/shell';
import { HttpLog } from '@/logger';
import { errorJson } from '@/utils';
import { cookieDomain } from '../hosts';

/** In seconds: 3,600 days. */
const LIFETIME = 311_040_000;

interface AnswerCookie {
  name: string;
  value: string;
  httpOnly: boolean;
  /** The server takes the cookie back. */
  isDeleted: boolean;
}

export function parseAnswerCookie(header: string): AnswerCookie {
  const [pair = '', ...attributes] = header.split(';');
  const [, name = pair, value = ''] = /^([^=]*)=(.*)$/s.exec(pair) ?? [];
  const isDeleted = attributes.some((attribute) => {
    const [, key = '', text = ''] = /^\s*([^=\s]*)\s*=\s*(.*)$/s.exec(attribute) ?? [];
    if (/^max-age$/i.test(key)) return Number(text) <= 0;
    return /^expires$/i.test(key) && Date.parse(text) <= Date.now();
  });
  return { name: name.trim(), value, httpOnly: header.includes('HttpOnly'), isDeleted };
}

async function store(header: string): Promise<void> {
  const { isDeleted, ...cookie } = parseAnswerCookie(header);
  const url = runtimeConfig.appHost;
  try {
    if (isDeleted) {
      await host.session.cookies.remove(url, cookie.name);
      return;
    }
    const expires = Date.now() / 1000 + LIFETIME;
    await host.session.cookies.set({ ...cookie, url, path: '/', domain: cookieDomain(), expires });
  } catch (error) {
    HttpLog.error('cookie存储失败', cookie.name, errorJson(error));
  }
}

/** Hands the cookies of a school host's answer to the browser. Done when the first one is there, unless that takes a page. */
export async function keepCookies(url: string, setCookie: readonly string[] = []): Promise<void> {
  if (!isSchool(url)) return;
  const [first] = setCookie.map(store);
  if (host.session.cookies.isReady()) await first;
}
