import { isSchool } from '@/config/schoolHosts';
import { host, type SameSite } from '@/shell';
import { attributesOf, sameSiteOf } from '@/shell/session/setCookie';
import { HttpLog } from '@/logger';
import { decodeName } from '@/utils/decodeName';
import { errorJson } from '@/utils/errors';

/** 3,600 days, in seconds. */
const LIFETIME = 311_040_000;

interface AnswerCookie {
  name: string;
  value: string;
  httpOnly: boolean;
  sameSite?: SameSite;
  /** All hosts of this domain get the cookie. Without a domain, only the host that has answered gets it. */
  domain?: string;
  /** The server wants the cookie to be removed. */
  isDeleted: boolean;
}

function parseAnswerCookie(header: string): AnswerCookie {
  const [pair = '', ...rest] = header.split(';');
  const [, name = pair, value = ''] = /^([^=]*)=(.*)$/s.exec(pair) ?? [];
  // A lifetime without a value is ignored.
  const attributes = attributesOf(rest.filter((text) => text.includes('=')));
  const age = attributes.get('max-age');
  const isDeleted = age === undefined ? Date.parse(attributes.get('expires') ?? '') <= Date.now() : Number(age) <= 0;
  const domain = attributes.get('domain')?.toLowerCase().replace(/^\./, '');
  const sameSite = sameSiteOf(attributes.get('samesite'));
  return {
    name: name.trim(),
    value,
    httpOnly: header.includes('HttpOnly'),
    ...(sameSite && { sameSite }),
    ...(domain && { domain }),
    isDeleted,
  };
}

/** Stores a cookie for the hosts that the server has chosen. It is never sent over plain http. */
async function store(url: string, header: string): Promise<void> {
  // Node.js takes one letter for each byte of a header.
  const { isDeleted, domain, ...cookie } = parseAnswerCookie(decodeName(Buffer.from(header, 'latin1')));
  const { protocol, hostname } = new URL(url);
  try {
    if (domain && !`.${hostname}`.endsWith(`.${domain}`)) throw new Error(`${hostname} gives none for ${domain}`);
    await host.session.cookies.set({
      ...cookie,
      url,
      path: '/',
      ...(domain && { domain: `.${domain}` }),
      secure: protocol === 'https:',
      // The browser deletes a cookie that has expired already.
      expires: isDeleted ? 1 : Date.now() / 1000 + LIFETIME,
    });
  } catch (error) {
    HttpLog.error('cookie存储失败', cookie.name, errorJson(error));
  }
}

/**
 * Gives the browser the cookies of an answer, if it comes from a host of the school. Waits for the first cookie only,
 * and not at all while no page exists through which the browser could be reached.
 */
export async function keepCookies(url: string, setCookie: readonly string[] = []): Promise<void> {
  if (!isSchool(url)) return;
  const [first] = setCookie.map((header) => store(new URL(url).origin, header));
  if (host.session.cookies.isReady()) await first;
}
