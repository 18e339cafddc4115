// The passport on the wire: its operations, the sign-on at the school's second domain, and the puzzle captcha.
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

const isOfSchool = (address = ''): boolean => /^https:\/\/[\w.-]+\.(korvani|velkina)\.test(\/|$)/.test(address);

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
  /** The new login; empty for none. */
  login?: string;
}

/** Pages of the school's other hosts post here with their cookies; nobody else's may. */
function operation(path: string, run: (request: SchoolRequest) => Outcome | void): Route {
  function answer(request: SchoolRequest): Answer {
    // The client's browser names no origin.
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
  return { method: 'POST', path: `/session/${path}`, answer };
}

function sessionRoutes(passport: Passport): Route[] {
  /** Each carries a login to another domain. */
  const tickets = new Tickets<string>();

  const signIn = (check: (form: Form) => void) => (request: SchoolRequest) => {
    const form = formOf(request);
    check(form);
    const login = newLogin(uidOf(form.phone));
    return { login, data: { ravozo: login, ticket: tickets.issue(login) } };
  };

  const arrival = (path: string, answer: (query: SchoolRequest['query']) => Answer | false): Route => ({
    method: 'GET',
    path: `/session/pc/${path}`,
    answer(request) {
      const [login, then] = [tickets.take(request.query.ticket), answer(request.query)];
      if (!login || !then) return { status: 403 };
      const cookie = loginHeader(request, login, request.query.samesite ? '; SameSite=None' : '');
      return { ...then, headers: { ...then.headers, ...cookie } };
    },
  });

  return [
    operation('pc/checklogin', (request) => ({
      data: { antispam: { spamType: passport.spamTypeOf(formOf(request).phone) } },
    })),
    operation('pc/sendtoken', (request) => passport.sendCode(formOf(request))),
    operation(
      'pc/login',
      signIn((form) => passport.loginByPassword(form)),
    ),
    operation(
      'pc/tokenlogin',
      signIn((form) => passport.loginByCode(form)),
    ),
    operation(
      'pc/regist',
      signIn((form) => passport.setPassword(form, 'register')),
    ),
    operation('pc/passwordset', (request) => passport.setPassword(formOf(request), 'reset')),
    operation('pc/logout', () => ({ login: '' })),
    operation('browse/apilogin', (request) => {
      const login = loginOf(request);
      return { data: login ? { isLogin: true, ticket: tickets.issue(login) } : { isLogin: false } };
    }),
    operation('pc/ssodomains', (request) => {
      const login = loginOf(request);
      if (!login) throw new Refusal(3, '未登录');
      return { data: { list: [`https://${hosts.velkina}/session/pc/sso?ticket=${tickets.issue(login)}`] } };
    }),
    arrival('sso', ({ callback = '' }) => /^\w+$/.test(callback) && { headers: SCRIPT, body: `${callback}()` }),
    arrival('ssoticket', ({ redirect }) => isOfSchool(redirect) && { status: 302, headers: { location: redirect } }),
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
  // The steps of signing in are only taken: tests find them among the school's requests.
  { method: 'GET', path: '/napi/stat/addnoticev1', answer: () => ({ status: 204 }) },
];
