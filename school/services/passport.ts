import { randomBytes } from 'node:crypto';
import type { Answer, SchoolRequest } from '../answers';
import { hosts } from '../names';
import { formFields } from './form';
import type { Route } from './route';

const LOGIN_COOKIE = 'RAVOZO';
const attributes = 'Domain=.korvani.test; Path=/; Secure; HttpOnly';
const MONTH = 30 * 24 * 3600;

const userOf = (uid: number) => ({ uid, name: `同学${String(uid).slice(-4)}` });
const ok = (data: object, cookie?: string): Answer => ({
  body: { errNo: 0, data },
  ...(cookie && { headers: { 'set-cookie': `${LOGIN_COOKIE}=${cookie}; ${attributes}` } }),
});

/** The pupil's number stands in front of the cookie's secret part; 0 for one who is not signed in. */
export const pupilOf = ({ headers }: SchoolRequest): number =>
  Number(new RegExp(`(?:^|; ?)${LOGIN_COOKIE}=(\\d+)\\.`).exec(headers.cookie ?? '')?.[1] ?? 0);

function signedIn(request: SchoolRequest): Answer {
  const uid = pupilOf(request);
  return uid ? ok(userOf(uid)) : { body: { errNo: 3, errMsg: '未登录' } };
}

/** Everybody with a phone number is a pupil of this school. */
export const passport: readonly Route[] = [
  {
    host: hosts.www,
    method: 'POST',
    path: '/passport/login',
    answer(request) {
      const { phone = '' } = formFields(request);
      if (!/^1\d{10}$/.test(phone)) return { body: { errNo: 1, errMsg: '请输入 11 位手机号' } };
      const uid = Number(phone.slice(-8)) || 1;
      return ok(userOf(uid), `${uid}.${randomBytes(16).toString('hex')}; Max-Age=${MONTH}`);
    },
  },
  { host: hosts.www, method: 'GET', path: '/passport/user', answer: signedIn },
  { host: hosts.www, method: 'POST', path: '/passport/logout', answer: () => ok({}, '; Max-Age=0') },
];
