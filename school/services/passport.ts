// The login cookie, from which every service knows the pupil. `school/passport` issues it.
import { randomBytes } from 'node:crypto';
import type { SchoolRequest } from '../answers';

const LOGIN_COOKIE = 'RAVOZO';
const MONTH = 30 * 24 * 3600;

/**
 * Consists of the pupil's id and a random part. Services believe the id, so that logins stay valid when the school
 * restarts.
 */
export const newLogin = (uid: number): string => `${uid}.${randomBytes(16).toString('hex')}`;

/** Returns "" if the pupil is not signed in. */
export const loginOf = ({ headers }: SchoolRequest): string =>
  new RegExp(`(?:^|; ?)${LOGIN_COOKIE}=(\\d+\\.[^;]*)`).exec(headers.cookie ?? '')?.[1] ?? '';

/** Returns 0 if the pupil is not signed in. */
export const pupilOf = (request: SchoolRequest): number => Number(loginOf(request).split('.')[0]);

export const uidOf = (phone: string): number => Number(phone.slice(-8)) || 1;

/** Returns the header that sets the login for the whole domain of the request. An empty login signs the pupil out. */
export function loginHeader({ host }: SchoolRequest, login: string, attributes = ''): { 'set-cookie': string } {
  const domain = host.split('.').slice(-2).join('.');
  const scope = `Max-Age=${login ? MONTH : 0}; Domain=.${domain}; Path=/; Secure; HttpOnly`;
  return { 'set-cookie': `${LOGIN_COOKIE}=${login}; ${scope}${attributes}` };
}
