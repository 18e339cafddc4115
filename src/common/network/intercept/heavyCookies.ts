import { isSchool } from '@/config/schoolHosts';
import { host, type PageRequest } from '@/shell';
import { nameOf, pairsOf } from '@/shell/session/setCookie';
import { HttpLog } from '@/logger';
import { LOGIN_COOKIE } from '../transport/login';

/** Many servers refuse a request with a longer header. */
const MOST_CHARACTERS = 8000;

/**
 * Returns the cookies that the school's servers accept. Any page at one of the school's hosts can set some for all of
 * them, even a page that a pupil has uploaded. If they are too long, only the login counts. Otherwise the school would
 * refuse every request from then on, and here nobody can delete cookies by hand.
 */
export function bearable(cookie: string): string {
  if (cookie.length <= MOST_CHARACTERS) return cookie;
  const pairs = pairsOf(cookie);
  const logins = pairs.filter((pair) => nameOf(pair) === LOGIN_COOKIE);
  return logins.length < pairs.length ? bearable(logins.join('; ')) : '';
}

/** Leaves out the cookies for which the school would refuse the request, and deletes them. */
export async function lighten(request: PageRequest): Promise<PageRequest> {
  const { url, headers } = request;
  const { Cookie = '' } = headers;
  const kept = bearable(Cookie);
  if (kept === Cookie || !isSchool(url)) return request;
  const left = pairsOf(kept).map(nameOf);
  const names = pairsOf(Cookie).map(nameOf);
  const removed = [...new Set(names)].filter((name) => !left.includes(name));
  HttpLog.warn('[requestIntercept] - cookie 过长，已清除', removed.length);
  await Promise.all(removed.map((name) => host.session.cookies.remove(url, name)));
  return { ...request, headers: { ...headers, Cookie: kept } };
}
