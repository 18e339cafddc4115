// The core: the passport's operations, each with its event.
import { listOf } from '@/enum/answers';
import { settings } from '../settings';
import { AlphabetCodec } from './AlphabetCodec';
import { jsonpGet, NETWORK_FAULT, page, passportRequest } from './transport';
import type { Fields, LoginEvents, LoginResult, OperationEvent, PassportAnswer, SdkConfig } from './types';
import { assign, decoded, getQuery, getUA, isOfSchool, parameterOf, plat, ToNumber, trusted, userAgent } from './utils';

interface Row {
  /** A path with a slash lies below the passport's origin, any other below the API base. */
  path: string;
  event: OperationEvent;
  /** After a success the pupil is signed in at the school's other domains too. */
  domain?: true;
  /** A ticket in the answer may lead to the redirect's host. */
  checkTicket?: true;
}

const passportApiTable = {
  isNeedCheckCode: { path: 'checklogin', event: 'checkAccount' },
  sendMessage: { path: 'sendtoken', event: 'updateMessage' },
  getCheckCode: { path: 'getvcodepic', event: 'uploadCode' },
  login: { path: 'login', event: 'login', domain: true, checkTicket: true },
  mlogin: { path: 'tokenlogin', event: 'login', domain: true, checkTicket: true },
  logout: { path: 'logout', event: 'logout' },
  register: { path: 'regist', event: 'register', domain: true },
  resetPassword: { path: 'passwordset', event: 'resetPassword' },
  checkLogin: { path: '/session/browse/apilogin', event: 'checkLogin', checkTicket: true },
} satisfies Record<string, Row>;

export type Operation = keyof typeof passportApiTable;

type Listener<Name extends keyof LoginEvents> = (...args: LoginEvents[Name]) => unknown;

class LoginEventEmitter {
  readonly bindList: { [Name in keyof LoginEvents]?: Listener<Name>[] } = {};

  on<Name extends keyof LoginEvents>(name: Name, listener: Listener<Name>): this {
    const list: unknown = (this.bindList[name] ??= []);
    if (!Array.isArray(list)) console.warn(`evenName:${name} is unsupport`);
    else if (typeof listener === 'function') list.push(listener);
    return this;
  }

  /** Removes every listener of the event, the panel's own too. */
  off(name: keyof LoginEvents): this {
    this.bindList[name] = [];
    return this;
  }

  fire<Name extends keyof LoginEvents>(name: Name, ...args: LoginEvents[Name]): this {
    for (const listener of [...(this.bindList[name] ?? [])]) listener(...args);
    return this;
  }
}

/** The emitter, with the methods that the constructor adds from the table. Each rejects with its failure record. */
const Operations = LoginEventEmitter as new () => LoginEventEmitter &
  Record<Operation, (args: Fields) => Promise<LoginResult>>;

const phoneCodec = new AlphabetCodec('krv');

const { host = '' } = globalThis.location ?? {};
let passportOrigin = `https://${isOfSchool(`https://${host}`) ? settings.passportHost : host}`;

/** The configured origin may be a bare path; it then lies on the page's host. */
const apiBase = (): string =>
  `${/^https?:\/\//.test(passportOrigin) ? '' : `https://${host}`}${passportOrigin}/session/pc`;

function sourceOf({ fr }: SdkConfig): string {
  const redirectQuery = /\?([^#]*)/.exec(decoded(getQuery('redirect') ?? ''))?.[1] ?? '';
  return fr || getQuery('fr') || parameterOf(redirectQuery, 'fr') || 'pc';
}

function normalise(args: Fields): void {
  if (typeof args.phone === 'string' || typeof args.phone === 'number') {
    const phone = ToNumber(String(args.phone));
    if (/\d{11}/.test(phone)) args.phone = phoneCodec.encode(phone);
  }
  if (typeof args.randToken === 'string') args.randToken = ToNumber(args.randToken);
}

export class LoginSDK extends Operations {
  readonly lv = '1.2.21';
  /** Sent with every request. */
  readonly params: Fields;

  constructor(config: SdkConfig = {}) {
    super();
    if (config.baseUrl) passportOrigin = config.baseUrl;
    const { fr: _fr, source: _source, ...given } = config;
    const marks = { source: sourceOf(config), fr: getUA() };
    Object.assign(config, marks);
    const defaults = { os: 'pcweb', appId: 'korvatask', channel: '', plat, https: true, cType: 'pc', vc: this.lv };
    this.params = assign(defaults, { ...given, ...marks }, { os: 'stuwin', cType: '' });
    for (const [name, row] of Object.entries(passportApiTable))
      this[name as Operation] = (args) => this.call(row, args);
    // Fired later, so that the caller has time to add listeners.
    setTimeout(() => this.fire('init'));
  }

  getParams(record: Fields): Fields {
    record._t_ = Date.now();
    return assign(this.params, record);
  }

  /**
   * Fires an operation's event. Its record holds the answer, or if the status is not "success", the failure's number.
   */
  touch(
    name: OperationEvent | 'currentLogin',
    result: PassportAnswer | number,
    args: Fields,
    status = 'success',
  ): LoginResult {
    const record =
      status === 'success'
        ? { type: status, ...(result as PassportAnswer) }
        : { type: status, errNo: (result as number) || -1, errstr: NETWORK_FAULT };
    this.fire(name, record, args);
    return record;
  }

  /** @offered */
  touchError(type: string, code: unknown): void {
    this.fire('error', { type, code });
  }

  /** Takes the login to another host of the school. Returns whether the page is on its way there. */
  redirectTicket(address: string | undefined, ticket: string | undefined): boolean {
    const url = trusted(address);
    if (!url || !ticket || url.host === location.host) return false;
    page.go(
      `${url.origin}/session/pc/ssoticket?ticket=${encodeURIComponent(ticket)}&redirect=${encodeURIComponent(address!)}`,
    );
    return true;
  }

  /** The single sign-on. The login stands even if this fails. */
  async domainLogin(flag: boolean): Promise<void> {
    if (!flag) return;
    const answer = await passportRequest(`${apiBase()}/ssodomains`, {});
    const list = typeof answer === 'object' && answer.errNo === 0 ? listOf(answer.data?.list) : [];
    // These addresses run as scripts in the page.
    const urls = list.flatMap((address) => trusted(address)?.href ?? []);
    await Promise.all(urls.filter(isOfSchool).map((url) => jsonpGet(url, { samesite: '1' })));
  }

  private redirect(): string | undefined {
    const { redirect } = this.params;
    return typeof redirect === 'string' ? trusted(decoded(redirect).replace('http://', 'https://'))?.href : undefined;
  }

  private async call({ path, event, domain, checkTicket }: Row, args: Fields): Promise<LoginResult> {
    // eslint-disable-next-line @typescript-eslint/prefer-promise-reject-errors -- callers get the record of the event
    const fail = (status: number) => Promise.reject(this.touch(event, status, args, 'error'));
    normalise(args);
    const address = path.includes('/') ? passportOrigin + path : `${apiBase()}/${path}`;
    const answer = await passportRequest(address, this.getParams(args));
    if (typeof answer === 'number') return fail(answer);
    if (domain && event === 'login') this.touch('currentLogin', answer, args);
    // Only an accepted request needs data. A refusal has a reason, which the pupil must hear.
    if (checkTicket && !answer.errNo && !answer.data) return fail(-1);

    const redirect = this.redirect();
    const isLeaving =
      checkTicket && userAgent().includes('Safari') && this.redirectTicket(redirect, answer.data?.ticket);
    const isMade = answer.errNo === 0 && !!(domain || (checkTicket && answer.data?.isLogin));
    await this.domainLogin(isMade);
    // The other host leads to the redirect by itself. Going there now would keep the ticket from arriving.
    if (redirect && isMade && !isLeaving) page.go(redirect);
    return this.touch(event, answer, args);
  }
}
