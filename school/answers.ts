// The school's answers, and the faults that tests can give them.
import type { IncomingHttpHeaders, ServerResponse } from 'node:http';
import { setTimeout as pause } from 'node:timers/promises';
import { now } from './world';

export interface SchoolRequest {
  host: string;
  method: string;
  /** The path as it was sent: not decoded, and without the query. */
  path: string;
  query: Record<string, string>;
  url: string;
  headers: IncomingHttpHeaders;
  body: Buffer;
  /** When the request had arrived completely, in milliseconds since 1970. */
  time: number;
}

export interface Answer {
  /** 200 if absent. */
  status?: number;
  headers?: Record<string, string | string[]>;
  /** Text is sent as HTML, a record as JSON, unless the headers say otherwise. */
  body?: string | Buffer | object;
  delayMs?: number;
  /** Breaks the connection after half of the body. */
  cut?: boolean;
  /** Sends the body, but never ends the answer. */
  endless?: boolean;
  /** Sends half of the body, and the rest when this promise is settled. */
  rest?: Promise<unknown>;
  /** Breaks the connection without an answer. */
  drop?: boolean;
}

/** Returns undefined to leave the request to the other answerers and to the school's services. */
export type Answerer = (request: SchoolRequest) => Answer | undefined | Promise<Answer | undefined>;

/** A path, a regular expression for the whole address, parts of the request, or a function that tests it. */
export type Matcher =
  string | RegExp | { host?: string; method?: string; path?: string | RegExp } | ((request: SchoolRequest) => boolean);

const fits = (wanted: string | RegExp | undefined, value: string): boolean =>
  wanted === undefined || (typeof wanted === 'string' ? wanted === value : value.search(wanted) >= 0);

export function matches(matcher: Matcher, request: SchoolRequest): boolean {
  if (typeof matcher === 'function') return matcher(request);
  if (typeof matcher === 'string') return matcher === request.path;
  if (matcher instanceof RegExp) return fits(matcher, request.url);
  return fits(matcher.host, request.host) && fits(matcher.method, request.method) && fits(matcher.path, request.path);
}

function content(body: Answer['body']): { bytes: Buffer; type: string } {
  if (Buffer.isBuffer(body)) return { bytes: body, type: 'application/octet-stream' };
  if (typeof body === 'object') return { bytes: Buffer.from(JSON.stringify(body)), type: 'application/json' };
  return { bytes: Buffer.from(body ?? ''), type: 'text/html; charset=utf-8' };
}

export async function send(answer: Answer, response: ServerResponse): Promise<void> {
  if (answer.delayMs) await pause(answer.delayMs, undefined, { ref: false });
  if (answer.drop) {
    response.socket?.destroy();
    return;
  }
  const { bytes, type } = content(answer.body);
  response.statusCode = answer.status ?? 200;
  response.setHeader('date', new Date(now() * 1000).toUTCString());
  response.setHeader('content-type', type);
  if (!answer.endless) response.setHeader('content-length', bytes.length);
  for (const [name, value] of Object.entries(answer.headers ?? {})) response.setHeader(name, value);
  if (answer.cut) {
    response.flushHeaders();
    response.write(bytes.subarray(0, Math.floor(bytes.length / 2)), () => response.socket?.destroy());
  } else if (answer.endless) {
    response.flushHeaders();
    response.write(bytes);
  } else if (answer.rest) {
    const half = Math.floor(bytes.length / 2);
    response.write(bytes.subarray(0, half));
    await answer.rest;
    response.end(bytes.subarray(half));
  } else {
    response.end(bytes);
  }
}
