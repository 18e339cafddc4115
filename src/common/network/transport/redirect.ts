import type { IncomingMessage } from 'node:http';

/** As many as browsers follow. */
export const MOST_REDIRECTS = 20;

export const isRedirect = (status = 0): boolean => [301, 302, 303, 307, 308].includes(status);

/**
 * Returns the address to which a redirect leads, and nothing for any other answer. Node.js takes one letter for each byte
 * of a header. Like browsers, this asks for exactly these bytes, whether they are UTF-8 or GBK.
 */
export function redirectOf({ statusCode, headers: { location } }: IncomingMessage, from: URL): string | undefined {
  if (!isRedirect(statusCode) || !location) return undefined;
  const plain = location.replace(/[^\0-\x7f]/g, (byte) => `%${byte.charCodeAt(0).toString(16).toUpperCase()}`);
  return new URL(plain, from).href;
}
