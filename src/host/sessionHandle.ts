import { getMainWindow } from '@/business/BaseLaunchService';
import { studentAppConfig } from '@/config/studentAppConfig';
import { appState } from '@/data/appState';
import { memoryData } from '@/data/memoryData';
import { MemoryKey } from '@/enum/storeKeys';
import { host } from '@/host/shell';
import { APPInitLog } from '@/logger';

const LOGIN_COOKIE = 'RAVOZO';

type Pair = [name: string, value: string];

function pairsOf(cookie: string): Pair[] {
  return cookie.split(';').flatMap((piece): Pair[] => {
    const at = piece.indexOf('=');
    return at < 0 ? [] : [[piece.slice(0, at).trim(), piece.slice(at + 1)]];
  });
}

const namesOf = (cookie: string): string =>
  pairsOf(cookie)
    .map(([name]) => name)
    .join(', ');

/** A pair of the new cookie takes the place of the old one with its name; new names follow behind. */
export function mergeCookies(old: string, fresh: string): string {
  const merged = new Map([...pairsOf(old), ...pairsOf(fresh)]);
  return [...merged].map(([name, value]) => `${name}=${value}`).join(';');
}

/** Keeps the cookie that this process's own requests carry. Its values never stand in a log. */
export class SessionHandle {
  private static instance: SessionHandle | undefined;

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

  /** Takes the value that the login page gave, else the one that the browser has kept for the home page. */
  async handleLogined(cookieStr: string): Promise<true> {
    const login = `${LOGIN_COOKIE}=${cookieStr || (await this.keptLogin())}`;
    this.updateCookie(login);
    appState._setUserState({ cookie: login });
    return true;
  }

  private async keptLogin(): Promise<string> {
    const origin = homeOrigin();
    const cookies = await host.session.cookies.get({ url: origin, name: LOGIN_COOKIE }).catch(() => []);
    if (!cookies[0]) APPInitLog.error('本次登录未找到cookie, origin=', origin);
    return cookies[0]?.value ?? '';
  }
}

/** Of the page that the home window shows; a built-in page has no cookies of the school. */
function homeOrigin(): string {
  const url = getMainWindow()?.page.url() ?? '';
  return URL.canParse(url) && !host.session.isLocal(url) ? new URL(url).origin : studentAppConfig._get('appHost');
}

export const sessionHandle = SessionHandle.getInstance();
