import type { IncomingMessage } from 'node:http';
import { loginCookieFor } from '@/common/network/loginCookie';
import { isRedirect } from '@/common/network/request/request';
import { exchange } from '@/common/network/transport/exchange';

const MOST_REDIRECTS = 20;

/** Follows redirects to the answer that holds the file. Each host on the way is judged anew for the cookie. */
export async function open(
  address: string,
  withLogin: boolean,
  signal: AbortSignal,
): Promise<{ response: IncomingMessage; url: URL }> {
  let url = new URL(address);
  for (let redirects = 0; redirects <= MOST_REDIRECTS; redirects++) {
    const cookie = withLogin && loginCookieFor(url);
    const response = await exchange({ url, method: 'GET', headers: cookie ? { cookie } : {}, signal });
    const { statusCode = 0, headers } = response;
    if (statusCode === 200) return { response, url };
    response.destroy();
    if (!isRedirect(statusCode) || !headers.location) throw new Error(`Response status was ${statusCode}`);
    url = new URL(headers.location, url);
  }
  throw new Error('Too many redirects');
}
