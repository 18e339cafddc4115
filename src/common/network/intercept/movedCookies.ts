import { isSchool } from '@/config';
import type { PageRequest } from '@/shell';

/** Requests whose end the browser never tells: those of pages that went meanwhile. */
const MOST_KEPT = 1000;

const pairsOf = (cookie = ''): string[] => cookie.split(/;\s*/).filter(Boolean);
const nameOf = (pair: string): string => pair.split('=', 1)[0];

/**
 * A page asks its own host, with its cookies, and the client sends the request to another one: to the browser that is a
 * foreign origin, for which a plain request has no cookies. Among the school's hosts the request keeps those it had.
 */
export class MovedCookies {
  private readonly kept = new Map<string, { cookie: string; isSecure: boolean }>();

  /** The client sends the request elsewhere. */
  keep({ id, url, headers }: PageRequest): void {
    const { protocol } = new URL(url);
    if (!headers.Cookie || !isSchool(url) || this.kept.has(id)) return;
    if (this.kept.size >= MOST_KEPT) this.kept.delete(this.kept.keys().next().value!);
    this.kept.set(id, { cookie: headers.Cookie, isSecure: protocol === 'https:' });
  }

  /** The cookie text for where the request goes now; nothing when the browser's own is to stay. */
  cookieFor({ id, url, headers }: PageRequest): string | undefined {
    const kept = this.kept.get(id);
    if (!kept) return undefined;
    const { protocol } = new URL(url);
    if (!isSchool(url) || (kept.isSecure && protocol !== 'https:')) {
      // A stranger must not lead it back to the school with the login.
      this.forget(id);
      return undefined;
    }
    const own = pairsOf(headers.Cookie);
    const names = new Set(own.map(nameOf));
    const missing = pairsOf(kept.cookie).filter((pair) => !names.has(nameOf(pair)));
    return missing.length > 0 ? [...own, ...missing].join('; ') : undefined;
  }

  forget(id: string): void {
    this.kept.delete(id);
  }
}
