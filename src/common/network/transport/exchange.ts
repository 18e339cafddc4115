import { type ClientRequest, type IncomingMessage, type OutgoingHttpHeaders, request as plainRequest } from 'node:http';
import { request as secureRequest } from 'node:https';
import { Readable, pipeline } from 'node:stream';
import { TLSSocket } from 'node:tls';
import { makeUserAgent } from '@/config/helper';
import { runtimeConfig } from '@/config/runtimeConfig';
import { agentFor, type Protocol } from './agents';
import { completeChain, leavesOut } from './chain';
import { asReadable } from './multipart';
import { isLoginLine, loginHolder } from './login';
import { placeOf } from './route';
import { trusted } from './trust';

export type Body = string | Uint8Array | Readable | null | undefined;

export interface Outgoing {
  url: URL;
  method: string;
  headers: OutgoingHttpHeaders;
  body?: Body;
  /** How many milliseconds the connection may be silent, also while the answer's body is read. 0 means for ever. */
  timeout?: number;
  /** Ends the exchange at any point. */
  signal?: AbortSignal;
  /** The request may get lost. So it uses a kept connection whatever it sends, and is never sent again. */
  isExpendable?: boolean;
}

/** Browsers accept answers with headers of this size, such as many cookies. The limit of Node.js is a quarter of it. */
export const maxHeaderSize = 64 * 1024;

const protocols = { 'http:': plainRequest, 'https:': secureRequest } as const;

const isKnown = (protocol: string): protocol is Protocol => protocol in protocols;

let userAgent: string | undefined;

/** Returns the headers that tell where the body ends. Node.js adds them only for some methods, and not for DELETE. */
function framing(headers: OutgoingHttpHeaders, body: Body): OutgoingHttpHeaders {
  if (!body || Object.keys(headers).some((name) => /^(content-length|transfer-encoding)$/i.test(name))) return {};
  const isWhole = typeof body === 'string' || body instanceof Uint8Array;
  return isWhole ? { 'content-length': Buffer.byteLength(body) } : { 'transfer-encoding': 'chunked' };
}

function open({ url, method, headers, body, timeout = 0, signal, isExpendable = false }: Outgoing): ClientRequest {
  const { protocol, pathname, search } = url;
  if (!isKnown(protocol)) throw new Error(`Neither http nor https: ${url.href}`);
  // The server may close a kept connection just when it is used again. Nobody could tell then whether a request that
  // changes something has been carried out. So only requests that change nothing use kept connections.
  const mayAskTwice = !body && (method === 'GET' || method === 'HEAD');
  return protocols[protocol]({
    ...placeOf(url),
    ...(protocol === 'https:' && trusted()),
    path: pathname + search,
    method,
    headers: {
      'user-agent': (userAgent ??= makeUserAgent(runtimeConfig)),
      ...headers,
      // Node.js sends one byte for each letter, and fails at Chinese ones. Pages may put those into their cookies.
      ...(headers.cookie && { cookie: Buffer.from(String(headers.cookie)).toString('latin1') }),
      ...framing(headers, body),
      host: url.host,
    },
    agent: agentFor(protocol, mayAskTwice || isExpendable),
    // Without a number, the limit for connections that nobody uses would hold here too.
    timeout,
    signal,
    maxHeaderSize,
  });
}

function sendBody(request: ClientRequest, body: Body): void {
  if (!body || typeof body === 'string' || body instanceof Uint8Array) {
    request.end(body || undefined);
    return;
  }
  // If the body fails, the request ends with its error. If the request fails, the source of the body is closed.
  const begin = () => pipeline(asReadable(body), request, () => {});
  // A stream can be read only once, and the first connection may fail because the server leaves out certificates. So
  // nothing is read before the server is trusted.
  request.once('socket', (socket) => {
    if (socket instanceof TLSSocket && !request.reusedSocket) socket.once('secureConnect', begin);
    else begin();
  });
}

function send(outgoing: Outgoing): Promise<IncomingMessage> {
  const { url, timeout } = outgoing;
  return new Promise((resolve, reject) => {
    const request = open(outgoing);
    let response: IncomingMessage | undefined;
    request.on('response', (incoming) => resolve((response = incoming)));
    request.on('timeout', () => {
      (response ?? request).destroy(new Error(`No data for ${timeout} ms: ${url.href}`));
    });
    request.on('error', (error: NodeJS.ErrnoException) => {
      if (response) return;
      const isHangUp = error.code === 'ECONNRESET';
      if (isHangUp && request.reusedSocket && !outgoing.isExpendable) resolve(send(outgoing));
      else if (isHangUp) reject(new Error(`The server aborted the request: ${url.href}`, { cause: error }));
      else reject(error);
    });
    sendBody(request, outgoing.body);
  });
}

/** If the server leaves out certificates, this fetches them and sends the request again. */
async function sendToTrusted(outgoing: Outgoing): Promise<IncomingMessage> {
  try {
    return await send(outgoing);
  } catch (error) {
    if (!leavesOut(error) || !(await completeChain(placeOf(outgoing.url), outgoing.signal))) throw error;
  }
  return send(outgoing);
}

/**
 * Sends a request and returns the answer, whatever its status, before the body has come. The body ends with an error if
 * the connection breaks or is silent for too long. Destroying the body closes the connection.
 */
export async function exchange(outgoing: Outgoing): Promise<IncomingMessage> {
  const response = await sendToTrusted(outgoing).catch((error: unknown) => {
    // If nothing of it was sent, its source is still open.
    if (outgoing.body instanceof Readable) outgoing.body.destroy();
    throw error;
  });
  const logins = response.headers['set-cookie']?.filter(isLoginLine) ?? [];
  const { cookie } = outgoing.headers;
  if (logins.length > 0 && cookie) await loginHolder.get().answered(outgoing.url, logins, String(cookie));
  return response;
}
