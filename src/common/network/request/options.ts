import type { Body } from '../transport/exchange';
import { SOURCE_KEY, sourceValue } from '../toSchool';
import { Headers } from './headers';

export interface RequestOptions {
  method?: string;
  body?: Body;
  /** Entries without a value are not sent. */
  headers?: Readonly<Record<string, unknown>>;
  followRedirect?: boolean;
  /** 0 means no limit. */
  maxRedirectCount?: number;
  /** How many milliseconds the connection may be silent, also while the body is read. 0 means for ever. */
  timeout?: number;
  /** The largest body, in bytes, that the reading operations accept. 0 means the usual limits. */
  size?: number;
  /** Ends the request at any point. */
  signal?: AbortSignal;
  /** Callers may set this, but it has no effect: the browser's cookies never go with these requests. */
  useSessionCookies?: boolean;
}

export const defaultOptions = {
  method: 'GET',
  body: null as Body,
  followRedirect: true,
  maxRedirectCount: 20,
  timeout: 0,
  size: 0,
  useSessionCookies: true,
};

export type ClientRequest = typeof defaultOptions & {
  /** The address that all error messages name, also after redirects. */
  requestURL: string;
  parsedURL: URL;
  headers: Headers;
  signal?: AbortSignal;
};

export function parserOptions(requestURL: string, options: RequestOptions): ClientRequest {
  const given = Object.fromEntries(Object.entries(options).filter(([, value]) => value !== undefined));
  const headers = new Headers(options.headers);
  if (!headers.has(SOURCE_KEY)) headers.set(SOURCE_KEY, sourceValue);
  return { ...defaultOptions, ...given, requestURL, parsedURL: new URL(requestURL), headers };
}
