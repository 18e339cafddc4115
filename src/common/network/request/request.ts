import { isSchool, securely } from '@/config/schoolHosts';
import { isSecretName } from '@/logger/secretNames';
import { time } from '@/service/time';
import { addressFor, loginCookieFor } from '../toSchool';
import { decodedBody } from '../transport/decode';
import { exchange } from '../transport/exchange';
import { isRedirect, redirectOf } from '../transport/redirect';
import { Headers } from './headers';
import { type ClientRequest, parserOptions, type RequestOptions } from './options';
import { ResponseImpl } from './response';

/** Changes the request into the one that the redirect asks for. */
function redirect(request: ClientRequest, status: number, address: string): void {
  const { method, body, headers, parsedURL } = request;
  if (status === 303 || ((status === 301 || status === 302) && method.toUpperCase() === 'POST')) {
    request.method = 'GET';
    request.body = null;
    headers.delete('content-length');
  } else if (body && typeof body === 'object' && !(body instanceof Uint8Array)) {
    throw new Error(`A streamed body cannot be sent again to the redirect's address: ${request.requestURL}`);
  }
  request.parsedURL = new URL(securely(address));
  if (request.parsedURL.origin === parsedURL.origin || isSchool(request.parsedURL)) return;
  for (const name of Object.keys(headers.raw())) if (isSecretName(name)) headers.delete(name);
}

async function send(request: ClientRequest): Promise<ResponseImpl> {
  const { requestURL, headers, followRedirect, maxRedirectCount, timeout, size, signal } = request;
  for (let redirects = 0; ; redirects++) {
    const { method, body, parsedURL: url } = request;
    const response = await exchange({ url, method, body, timeout, signal, headers: headers.raw() });
    const { statusCode = 200, headers: answered } = response;
    time._syncServerTime(answered.date);
    if (!followRedirect || !isRedirect(statusCode)) {
      const stream = await decodedBody(response, method);
      stream.once('cancel-request', () => stream.destroy());
      return new ResponseImpl(stream, { requestURL, statusCode, headers: new Headers(answered), size });
    }
    // Nobody reads the body of a redirect, and it need not have an end.
    response.destroy();
    if (maxRedirectCount > 0 && redirects >= maxRedirectCount) {
      throw new Error(`Maximum redirect reached at: ${requestURL}`);
    }
    const address = redirectOf(response, url);
    if (!address) throw new Error(`Redirect location header missing at: ${requestURL}`);
    redirect(request, statusCode, address);
  }
}

/**
 * Sends a request of the main process. Resolves with every HTTP status, and rejects only if no answer comes. The cloud
 * rules may move the request, and the login cookie goes with it to the school's hosts.
 */
export async function request(url: string, options: RequestOptions = {}): Promise<ResponseImpl> {
  const parsed = parserOptions(addressFor(url), options);
  const cookie = await loginCookieFor(parsed.parsedURL);
  if (cookie) parsed.headers.set('cookie', cookie);
  else parsed.headers.delete('cookie');
  return send(parsed);
}
