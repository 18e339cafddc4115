import type { IncomingHttpHeaders } from 'node:http';
import { stringify } from 'node:querystring';
import type { Readable } from 'node:stream';
import FormData from 'form-data';
import { collect, MOST_BYTES, MOST_JSON_BYTES, textOf } from '../transport/collect';
import { decodedBody } from '../transport/decode';
import { type Body, exchange } from '../transport/exchange';
import { multipart } from '../transport/multipart';

export interface AskOptions {
  method?: string;
  headers?: Readonly<Record<string, string>>;
  /** Milliseconds for the whole exchange, the answer's body included. */
  timeout: number;
  /** After how many milliseconds without any progress the request fails; never if absent. */
  silence?: number;
  /** Sent in the query of a GET, and otherwise as a form. */
  data?: Readonly<Record<string, unknown>>;
  /** Bytes and streams are sent as files of a multipart form, everything else as its text fields. */
  files?: Readonly<Record<string, unknown>>;
  /** The body itself, in place of `data`. */
  body?: Readable;
  /** "json", "text" or another kind that is read as text. The answer stays bytes if this is absent. */
  dataType?: string;
}

/** How long a page waits for a server that says nothing, or takes nothing of an upload. */
export const PAGE_SILENCE = 20_000;

export interface Answer<Data = unknown> {
  status: number;
  headers: IncomingHttpHeaders;
  data: Data;
}

const isFile = (value: unknown): value is Uint8Array | Readable =>
  value instanceof Uint8Array || (typeof value === 'object' && value !== null && 'pipe' in value);

function formOf(files: Readonly<Record<string, unknown>>): FormData {
  const form = new FormData();
  for (const [name, value] of Object.entries(files)) {
    // Text is never read as the path of a file, because pages choose these fields.
    if (!isFile(value)) form.append(name, String(value));
    else if (value instanceof Uint8Array) form.append(name, Buffer.from(value), { filename: name });
    else form.append(name, value);
  }
  return form;
}

async function bodyOf({ data, files, body }: AskOptions): Promise<{ headers: Record<string, string>; body?: Body }> {
  if (files) return multipart(formOf(files));
  if (body) return { headers: {}, body };
  if (!data) return { headers: {} };
  return {
    headers: { 'content-type': 'application/x-www-form-urlencoded' },
    body: stringify(data as NodeJS.Dict<string>),
  };
}

function addQuery(url: URL, data: Readonly<Record<string, unknown>> | undefined): void {
  const query = stringify(data as NodeJS.Dict<string>);
  if (query) url.search += (url.search ? '&' : '?') + query;
}

function read(bytes: Buffer, dataType: string | undefined): unknown {
  if (!dataType) return bytes;
  const text = textOf(bytes);
  if (dataType !== 'json') return text;
  return text === '' ? null : JSON.parse(text);
}

const lowerCase = (headers: Readonly<Record<string, string>> = {}) =>
  Object.fromEntries(Object.entries(headers).map(([name, value]) => [name.toLowerCase(), value]));

/** Sends a request and returns the whole answer, whatever its status. Redirects are returned like all other answers. */
export async function ask(address: string, options: AskOptions): Promise<Answer> {
  const { timeout, dataType } = options;
  const method = (options.method ?? 'GET').toUpperCase();
  const url = new URL(address);
  const isQuestion = method === 'GET' || method === 'HEAD';
  if (isQuestion) addQuery(url, options.data);
  const { headers: ofBody, body } = await bodyOf(isQuestion ? { ...options, data: undefined } : options);
  const signal = AbortSignal.timeout(timeout);
  try {
    const headers = { ...ofBody, ...lowerCase(options.headers) };
    const response = await exchange({ url, method, headers, body, signal, timeout: options.silence });
    const most = dataType === 'json' ? MOST_JSON_BYTES : MOST_BYTES;
    const bytes = await collect(await decodedBody(response, method), most);
    return { status: response.statusCode ?? 200, headers: response.headers, data: read(bytes, dataType) };
  } catch (error) {
    throw signal.aborted ? new Error(`No whole answer within ${timeout} ms: ${address}`, { cause: error }) : error;
  }
}
