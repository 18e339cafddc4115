import type { Readable, Writable } from 'node:stream';

export interface RequestOptions {
  method?: string;
  body?: string | Uint8Array | Readable | null;
  /** Entries without a value are not sent. */
  headers?: Record<string, string | string[] | number | undefined>;
  followRedirect?: boolean;
  /** 0 means no limit. */
  maxRedirectCount?: number;
  /** Milliseconds that the connection may be silent, while the body is read too. 0 means for ever. */
  timeout?: number;
  /** Most bytes that the reading operations take. 0 means no limit. */
  size?: number;
  useSessionCookies?: boolean;
}

export interface Progress {
  /** Bytes that are expected. */
  total: number;
  /** Bytes since the last report. */
  delta: number;
  transferred: number;
  percent: number;
  bytesPerSecond: number;
}

export interface DigestOptions {
  expected: string;
  /** "md5" when absent. */
  algorithm?: string;
  /** "base64" when absent. */
  encoding?: 'base64' | 'hex' | 'base64url';
}

/** An answer of whatever status. Its body is read once; a second reading rejects. */
export interface RequestResponse {
  /** Status 200 to 299. */
  readonly ok: boolean;
  readonly statusCode: number;
  readonly headers: Record<string, string | string[]>;
  /** The raw body; throws after the body was read. */
  readonly stream: unknown;
  buffer(): Promise<Buffer>;
  arrayBuffer(): Promise<ArrayBuffer>;
  text(): Promise<string>;
  /** Rejects with the body's text as message when that is no JSON. */
  json<Value = unknown>(): Promise<Value>;
  download(fileOut: Writable, onProgress?: (progress: Progress) => void, validate?: DigestOptions): Promise<void>;
}

/** Rejects for every failure before an answer is there; every HTTP status resolves. */
export type Request = (url: string, options?: RequestOptions) => Promise<RequestResponse>;
