// The login cookie, by which every service knows the pupil. `school/passport` hands it out.
import { randomBytes } from 'node:crypto';
import type { SchoolRequest } from '../answers';

const LOGIN_COOKIE = 'RAVOZO';
const MONTH = 30 * 24 * 3600;

/** The pupil's number stands in front of a random part, and is believed: so a login outlives the demo school's run. */
export const newLogin = (uid: number): string => `${uid}.${randomBytes(16).toString('hex')}`;

/** Empty for one who is not signed in. */
export const loginOf = ({ headers }: SchoolRequest): string =>
  new RegExp(`(?:^|; ?)${LOGIN_COOKIE}=(\\d+\\.[^;]*)`).exec(headers.cookie ?? '')?.[1] ?? '';

/** 0 for one who is not signed in. */
export const pupilOf = (request: SchoolRequest): number => Number(loginOf(request).split('.')[0]);

export const uidOf = (phone: string): number => Number(phone.slice(-8)) || 1;

/** The header that sets the login for the whole domain that was asked; an empty login takes it back. */
export function loginHeader({ host }: SchoolRequest, login: string, attributes = ''): { 'set-cookie': string } {
  const domain = host.split('.').slice(-2).join('.');
  const scope = `Max-Age=${login ? MONTH : 0}; Domain=.${domain}; Path=/; Secure; HttpOnly`;
  return { 'set-cookie': `${LOGIN_COOKIE}=${login}; ${scope}${attributes}` };
}
