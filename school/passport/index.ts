// The passport's services: its operations, the sign-on at the school's second domain, and the puzzle captcha.
import { readFile } from 'node:fs/promises';
import type { Answer, SchoolRequest } from '../answers';
import { hosts } from '../names';
import { PUZZLE_PATH } from '../pages/captcha/wire';
import { formFields } from '../services/form';
import { loginHeader, loginOf, newLogin, uidOf } from '../services/passport';
import type { Route } from '../services/route';
import { type Form, type Passport, Refusal } from './Passport';
import { Tickets } from './Tickets';

const STANDARD = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/=';
const ALPHABET = 'QmZ4tA-xKe9RbW1uHn6YfC_jLs3VdP8oGy0TiE5wNa2XkB7rMcUhDvJpFzSgOlIq=';
const SCRIPT = { 'content-type': 'text/javascript; charset=utf-8' };

const isOfSchool = (address: string): boolean => /^https:\/\/[\w.-]+\.(korvani|velkina)\.test(\/|$)/.test(address);

function formOf(request: SchoolRequest): Form {
  const fields = formFields(request);
  const standard = [...(fields.phone ?? '')].map((symbol) => STANDARD[ALPHABET.indexOf(symbol)]).join('');
  const phone = Buffer.from(standard, 'base64').toString();
  if (!/^1\d{10}$/.test(phone)) throw new Refusal(21002, '手机号格式不正确');
  if (!fields.appId) throw new Refusal(2, '参数错误');
  return { ...fields, phone };
}

interface Outcome {
  data?: object;
  /** The new login, or "" to sign the pupil out. */
  login?: string;
}

/** Makes the route of an operation. Only pages of the school's hosts may call it, and may send their cookies. */
function operation(path: string, run: (request: SchoolRequest) => Outcome | void): Route {
  function answer(request: SchoolRequest): Answer {
    // The client's browser sends no "origin" header.
    const from = request.headers.origin ?? request.headers.referer ?? '';
    if (!isOfSchool(from)) return { status: 403 };
    const { origin } = new URL(from);
    const headers = { 'access-control-allow-origin': origin, 'access-control-allow-credentials': 'true' };
    try {
      const { data = {}, login } = run(request) ?? {};
      const cookie = login !== undefined && loginHeader(request, login);
      return { headers: { ...headers, ...cookie }, body: { errNo: 0, errstr: 'success', data } };
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      return { headers, body: { errNo: error.errNo, errstr: error.message, data: {} } };
    }
  }
  return { method: 'POST', path: `/session/pc/${path}`, answer };
}

function sessionRoutes(passport: Passport): Route[] {
  /** Each ticket carries a login to another domain. */
  const tickets = new Tickets<string>();

  const signIn = (check: (form: Form) => void) => (request: SchoolRequest) => {
    const form = formOf(request);
    check(form);
    const login = newLogin(uidOf(form.phone));
    return { login, data: { ravozo: login } };
  };

  /** Answers with the script through which the second domain gets the login. */
  function signOn(request: SchoolRequest): Answer {
    const { ticket, callback = '' } = request.query;
    const login = tickets.take(ticket);
    if (!login || !/^\w+$/.test(callback)) return { status: 403 };
    // Browsers accept no other cookies from a script of another domain.
    return { headers: { ...SCRIPT, ...loginHeader(request, login, '; SameSite=None') }, body: `${callback}()` };
  }

  return [
    operation('checklogin', (request) => ({
      data: { antispam: { spamType: passport.spamTypeOf(formOf(request).phone) } },
    })),
    operation('sendtoken', (request) => passport.sendCode(formOf(request))),
    operation(
      'login',
      signIn((form) => passport.loginByPassword(form)),
    ),
    operation(
      'tokenlogin',
      signIn((form) => passport.loginByCode(form)),
    ),
    operation(
      'regist',
      signIn((form) => passport.setPassword(form, 'register')),
    ),
    operation('passwordset', (request) => passport.setPassword(formOf(request), 'reset')),
    operation('logout', () => ({ login: '' })),
    operation('ssodomains', (request) => {
      const login = loginOf(request);
      if (!login) throw new Refusal(3, '未登录');
      return { data: { list: [`https://${hosts.velkina}/session/pc/sso?ticket=${tickets.issue(login)}`] } };
    }),
    { method: 'GET', path: '/session/pc/sso', answer: signOn },
  ];
}

function captchaRoutes({ puzzles }: Passport): Route[] {
  const host = hosts.static;
  const toAll = (body: object): Answer => ({
    body,
    headers: { 'access-control-allow-origin': '*', 'cache-control': 'no-store' },
  });
  return [
    {
      host,
      method: 'GET',
      path: `${PUZZLE_PATH}.js`,
      answer: async () => ({ headers: SCRIPT, body: await readFile('dist/school/pages/captcha/script.js') }),
    },
    { host, method: 'GET', path: PUZZLE_PATH, answer: () => toAll(puzzles.pose()) },
    {
      host,
      method: 'POST',
      path: PUZZLE_PATH,
      answer(request) {
        const { id, left } = formFields(request);
        return toAll(puzzles.solve(id, Number(left)) ?? {});
      },
    },
  ];
}

export const passportRoutes = (passport: Passport): Route[] => [
  ...sessionRoutes(passport),
  ...captchaRoutes(passport),
  // Reports of the steps of signing in are not stored. Tests find them in the school's `requests`.
  { method: 'GET', path: '/napi/stat/addnoticev1', answer: () => ({ status: 204 }) },
];
