import { getMainWindow } from '@/business/BaseLaunchService/window';
import { isOn } from '@/common/application/flags';
import { bearable } from '@/common/network/intercept/heavyCookies';
import { keepCookies } from '@/common/network/simple/answerCookies';
import { isLoginLine, LOGIN_COOKIE } from '@/common/network/transport/login';
import { isSchool } from '@/config/schoolHosts';
import { studentAppConfig } from '@/config/studentAppConfig';
import { appState } from '@/data/appState';
import { memoryData } from '@/data/memoryData';
import { MemoryKey } from '@/enum/storeKeys';
import { type CookieToSet, host } from '@/shell';
import { APPInitLog, rememberLogin } from '@/logger';
import { nameOf, pairsOf, parseSetCookie } from '@/shell/session/setCookie';
import { TIPS } from '@/utils/constants';
import { inTurn } from '@/utils/inTurn';
import { keptLogin } from './keptLogin';

const namesOf = (cookie: string): string => pairsOf(cookie).map(nameOf).join(', ');

/** Returns the logins that a request with this cookie carries. */
const loginsIn = (cookie: string | undefined): string[] =>
  pairsOf(cookie)
    .filter((pair) => nameOf(pair) === LOGIN_COOKIE)
    .map((pair) => pair.slice(LOGIN_COOKIE.length + 1));

/** Adds the new cookie's pairs to the old ones. A pair replaces the old one with the same name. */
function mergeCookies(old: string, fresh: string): string {
  const pairs = [...pairsOf(old), ...pairsOf(fresh)].filter((pair) => pair.includes('='));
  return [...new Map(pairs.map((pair) => [nameOf(pair), pair])).values()].join(';');
}

/** Returns the part of a page's text that can be the value of one cookie, so that the text cannot break the header. */
// eslint-disable-next-line no-control-regex -- these are what breaks a header
const cookieValue = (text: string): string => text.replace(/[\0-\x1f\x7f]|;.*/gs, '');

/** Keeps the cookie that this process's own requests carry. Its values are never logged. */
export class SessionHandle {
  private static instance: SessionHandle | undefined;

  /** Counts logins and logouts. Work that began before the last of them must not change anything afterwards. */
  private turn = 0;
  /** All logins since the last logout, because the school may have renewed them. */
  private readonly values = new Set<string>();
  /** The logins from which the pupils have signed out. Requests that have carried one may still get an answer. */
  private readonly ended = new Set<string>();

  constructor(private readonly kept = keptLogin) {}

  static getInstance(): SessionHandle {
    return (this.instance ??= new SessionHandle());
  }

  updateCookie(cookieStr: string): void {
    APPInitLog.info('UPDATE COOKIE', namesOf(cookieStr));
    const present = memoryData.get(MemoryKey.cookie);
    if (!present) {
      memoryData.set(MemoryKey.cookie, cookieStr);
      return;
    }
    const merged = mergeCookies(present, cookieStr);
    memoryData.set(MemoryKey.cookie, merged);
    APPInitLog.info('NEW COOKIE', namesOf(merged));
  }

  /** Takes the value that the login page has sent, or else the one that the browser has for the home page. */
  async handleLogined(cookieStr: string): Promise<true> {
    const turn = ++this.turn;
    const value = cookieValue(cookieStr) || (await this.ofBrowser());
    if (turn !== this.turn) return true;
    this.use(value);
    if (value) {
      await this.kept
        .keep(value, () => turn === this.turn)
        .catch((error: Error) => APPInitLog.error('登录状态保存失败', error.message));
    }
    return true;
  }

  /** Call this before the first page loads. From then on, the client follows what answers to pages do to the login. */
  _bootstrap(): void {
    host.session.on('cookies', (url, lines, sent) => void this.follow(url, lines, sent));
  }

  /** Gives the browser what an answer to the client's own request has made of the login, and follows it. */
  async answered(url: URL, setCookie: readonly string[], sent: string): Promise<void> {
    if (this.isLate(sent)) return;
    const done = keepCookies(url.href, setCookie).then(() => this.follow(url.href, setCookie, sent, '/'));
    // At the start the browser cannot be asked yet, and requests do not wait for that.
    if (host.session.cookies.isReady()) await done;
  }

  /** Call this at the start, before the first page loads. The kept login counts until the browser has told its own. */
  async restoreLogin(): Promise<void> {
    const { turn } = this;
    const value = this.kept.restore();
    if (value) this.use(value);
    const cookies = await host.session.cookies.get({ url: studentAppConfig._get('appHost') });
    if (turn !== this.turn) return;
    // The school may have ended the login.
    if (value) this.forgetCookie();
    if (cookies.length > 0) this.updateCookie(bearable(cookies.map((one) => `${one.name}=${one.value}`).join(';')));
    const login = cookies.find(({ name }) => name === LOGIN_COOKIE);
    if (login) this.use(login.value);
  }

  isSignedIn = (): boolean => this.login !== '';

  /** Forgets the login, in the browser too. Returns its values, because callers may have to remove them elsewhere. */
  async logOut(): Promise<string[]> {
    const turn = ++this.turn;
    this.kept.forget();
    const values = [this.login, ...this.values];
    for (const value of values) this.ended.add(value);
    this.values.clear();
    this.forgetCookie();
    const { cookies } = host.session;
    // Both are requested at once. At the start they wait for the first page, which must not load with the login.
    const [known] = await Promise.all([cookies.get({ name: LOGIN_COOKIE }).catch(() => []), cookies.clear()]);
    for (const { value } of known) this.ended.add(value);
    // A request that began meanwhile may have taken the login from the browser once more.
    if (turn === this.turn) this.forgetCookie();
    return [...new Set([...values, ...known.map(({ value }) => value)])].filter((value) => value !== '');
  }

  /** The value of the login that the client's own requests carry, "" for none. */
  private get login(): string {
    return loginsIn(memoryData.get(MemoryKey.cookie)).at(-1) ?? '';
  }

  /** The last cookie of an answer counts. Without a login, nothing changes until a page reports one. */
  private async follow(url: string, setCookie: readonly string[], sent: string, path?: string): Promise<void> {
    const line = setCookie.findLast(isLoginLine);
    if (!line || !isSchool(url)) return;
    const answered = { ...parseSetCookie(url, line), ...(path && { path }) };
    // The page can log it before the client uses it.
    rememberLogin(answered.value);
    await inTurn(LOGIN_COOKIE, async () => {
      const { turn, login } = this;
      if (this.isLate(sent)) return this.takeBack(answered);
      if (!login) return;
      const value = await this.kept.follow(login, answered, () => turn === this.turn);
      if (turn !== this.turn || value === login) return;
      if (value) this.use(value);
      else this.forgetCookie();
    }).catch((error: Error) => APPInitLog.error('登录状态更新失败', error.message));
  }

  /** Whether a request comes from before a sign-out. Its answer must not sign anybody in, or the next pupil out. */
  private isLate = (sent: string): boolean => loginsIn(sent).some((value) => value !== '' && this.ended.has(value));

  /** The browser has taken the cookie of a late answer. In its place it gets the present login, or none. */
  private takeBack(answered: CookieToSet): Promise<void> {
    const { login } = this;
    return host.session.cookies.set({ ...answered, value: login, expires: login ? undefined : 1 });
  }

  private forgetCookie(): void {
    const { tips } = studentAppConfig._config ?? {};
    memoryData.set(MemoryKey.cookie, isOn(tips) ? `${TIPS}=${String(tips)}` : '');
    appState._setUserState({ cookie: '' });
  }

  private use(value: string): void {
    rememberLogin(value);
    const login = `${LOGIN_COOKIE}=${value}`;
    this.values.add(value);
    this.ended.delete(value);
    this.updateCookie(login);
    appState._setUserState({ cookie: login });
  }

  private async ofBrowser(): Promise<string> {
    const origin = homeOrigin();
    const cookies = await host.session.cookies.get({ url: origin, name: LOGIN_COOKIE }).catch(() => []);
    if (!cookies[0]) APPInitLog.error('本次登录未找到cookie, origin=', origin);
    return cookies[0]?.value ?? '';
  }
}

/** Returns the origin of the home window's page. A built-in page has no cookies of the school, so `appHost` counts. */
function homeOrigin(): string {
  const url = getMainWindow()?.page.url() ?? '';
  return URL.canParse(url) && !host.session.isLocal(url) ? new URL(url).origin : studentAppConfig._get('appHost');
}

export const sessionHandle = SessionHandle.getInstance();
