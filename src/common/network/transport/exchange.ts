import { type ClientRequest, type IncomingMessage, type OutgoingHttpHeaders, request as plainRequest } from 'node:http';
import { request as secureRequest } from 'node:https';
import { isIP } from 'node:net';
import { type Readable, pipeline } from 'node:stream';
import { makeUserAgent } from '@/config/helper';
import { runtimeConfig } from '@/config/runtimeConfig';
import { agentFor, type Protocol } from './agents';
import { asReadable } from './multipart';
import { routeTo } from './route';

export type Body = string | Uint8Array | Readable | null | undefined;

export interface Outgoing {
  url: URL;
  method: string;
  headers: OutgoingHttpHeaders;
  body?: Body;
  /** Milliseconds that the connection may be silent, while the answer's body is read too; 0 means for ever. */
  timeout?: number;
  /** Ends the exchange at any point. */
  signal?: AbortSignal;
  /** It may be lost: it takes a kept connection whatever it sends, and is never sent again. */
  isExpendable?: boolean;
}

const protocols = {
  'http:': { port: 80, request: plainRequest },
  'https:': { port: 443, request: secureRequest },
} as const;

const isKnown = (protocol: string): protocol is Protocol => protocol in protocols;

let userAgent: string | undefined;

/** Says where the body ends. Node does so by itself only for some methods, and for a DELETE it does not. */
function framing(headers: OutgoingHttpHeaders, body: Body): OutgoingHttpHeaders {
  if (!body || Object.keys(headers).some((name) => /^(content-length|transfer-encoding)$/i.test(name))) return {};
  const isWhole = typeof body === 'string' || body instanceof Uint8Array;
  return isWhole ? { 'content-length': Buffer.byteLength(body) } : { 'transfer-encoding': 'chunked' };
}

function open({ url, method, headers, body, timeout, signal, isExpendable = false }: Outgoing): ClientRequest {
  const { protocol, hostname, port, pathname, search } = url;
  if (!isKnown(protocol)) throw new Error(`Neither http nor https: ${url.href}`);
  const name = hostname.replace(/^\[|\]$/g, '');
  // A kept connection may be closed by the server just when it is used again. Nobody could tell then whether a request
  // that changes something has been carried out, so only plain questions use one.
  const mayAskTwice = !body && (method === 'GET' || method === 'HEAD');
  return protocols[protocol].request({
    ...routeTo(name, Number(port) || protocols[protocol].port),
    ...(isIP(name) ? {} : { servername: name }),
    path: pathname + search,
    method,
    headers: {
      'user-agent': (userAgent ??= makeUserAgent(runtimeConfig)),
      ...headers,
      ...framing(headers, body),
      host: url.host,
    },
    agent: agentFor(protocol, mayAskTwice || isExpendable),
    timeout: timeout || undefined,
    signal,
  });
}

function sendBody(request: ClientRequest, body: Body): void {
  if (!body || typeof body === 'string' || body instanceof Uint8Array) request.end(body || undefined);
  // Failures of the body end the request with their error, and a failed request closes what the body comes from.
  else pipeline(asReadable(body), request, () => {});
}

/**
 * One request and its answer, whatever the status. The body is still to come: it ends in an error when the connection
 * breaks or stays silent for too long, and destroying it closes the connection.
 */
export function exchange(outgoing: Outgoing): Promise<IncomingMessage> {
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
      if (isHangUp && request.reusedSocket && !outgoing.isExpendable) resolve(exchange(outgoing));
      else if (isHangUp) reject(new Error(`The server aborted the request: ${url.href}`, { cause: error }));
      else reject(error);
    });
    sendBody(request, outgoing.body);
  });
}
