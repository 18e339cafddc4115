import type { IncomingMessage, OutgoingHttpHeaders } from 'node:http';
import { addressOfCode, securely } from '@/config/schoolHosts';
import { loginCookieFor } from '@/common/network/toSchool';
import { exchange } from '@/common/network/transport/exchange';
import { MOST_REDIRECTS, redirectOf } from '@/common/network/transport/redirect';

/** Returns whether a part begins at the requested byte and goes to the end of the file. */
function isRest(part = '', asked: unknown): boolean {
  const [, first, last, size] = /^bytes (\d+)-(\d+)\/(\d+)$/.exec(part) ?? [];
  return asked === `bytes=${first}-` && Number(last) + 1 === Number(size);
}

/** Returns whether the server says that no byte is left to send, because the file ends where the rest would begin. */
const isNothingLeft = (part = '', asked: unknown): boolean => asked === part.replace(/^bytes \*\/(\d+)$/, 'bytes=$1-');

/**
 * Follows redirects to the response with the file. For each host on the way it decides anew whether to send the cookie.
 */
export async function open(
  address: string,
  { withLogin, isHarmless }: { withLogin?: boolean; isHarmless?: boolean },
  signal: AbortSignal,
  /** Headers that ask only for the rest of the file. The server may still send the whole file. */
  forRest: OutgoingHttpHeaders,
): Promise<{ response: IncomingMessage; url: URL }> {
  const place = (next: string): URL => (isHarmless ? new URL(securely(next)) : addressOfCode(next));
  let url = place(address);
  for (let redirects = 0; redirects <= MOST_REDIRECTS; redirects++) {
    const cookie = withLogin && (await loginCookieFor(url));
    const response = await exchange({ url, method: 'GET', headers: { ...forRest, ...(cookie && { cookie }) }, signal });
    const { statusCode = 0, headers } = response;
    if (statusCode === 200 || (statusCode === 206 && isRest(headers['content-range'], forRest.range)))
      return { response, url };
    response.destroy();
    if (statusCode === 416 && forRest.range) {
      if (isNothingLeft(headers['content-range'], forRest.range)) return { response, url };
      forRest = {};
      continue;
    }
    const next = redirectOf(response, url);
    if (!next) throw new Error(`Response status was ${statusCode}`);
    url = place(next);
  }
  throw new Error('Too many redirects');
}
