import { JX } from '@/apis';
import { isWebAddress } from '@/common/application/windows/open';
import { APP_CONFIG } from '@/config/businessConfig';
import type { RuntimeConfig } from '@/config/runtimeTypes';
import { studentAppConfig } from '@/config/studentAppConfig';
import { host } from '@/shell';
import { BeforeClassLog } from '@/logger';
import { isMac } from '@/utils/platform';

const get = <Key extends keyof RuntimeConfig>(key: Key): RuntimeConfig[Key] => studentAppConfig._get(key);

/** The home page's address at the school, new with every call: it tells the time. */
export function getOnlinePageUrl(): string {
  const home = get('appMainHome');
  const address = isWebAddress(home) ? home : `${get('appHost')}/${home}`;
  const system = isMac ? 'macos' : 'stuwin';
  return (
    `${address}?os=${system}&versionCode=${get('appVersionCode')}&isMvp=1&timestamp=${Date.now()}` +
    (get('tipsValue') ?? '')
  );
}

/** Addresses of the client's own scheme among the arguments of a start. */
const schemeAddresses = (argv: readonly string[]): string[] =>
  argv.filter((arg) => arg.includes(`${get('appUrlScheme')}:`));

/** What the client tells the home page of itself, and what sends that page to other services. */
const NOT_BY_LINK = ['os', 'versionCode', 'isMvp', 'timestamp', 'env', '__tips__', '__tipsno__'];

/** The address's query, as a further part of another one. Anybody can write such a link. */
function queryOf(address: string): string {
  const [, query, fragment] = /\?([^#]*)(.*)/.exec(address) ?? [];
  if (query === undefined) return '';
  // The browser drops tabs and line ends from an address, and a page decodes the names.
  const read = (part: string) => new URLSearchParams(part.replace(/[\t\r\n]/g, ''));
  const allowed = query.split('&').filter((part) => !NOT_BY_LINK.some((name) => read(part).has(name)));
  return allowed.map((part) => `&${part}`).join('') + fragment;
}

/** The home page's address for each address of the client's scheme that a later start brought. */
export const pagesForArguments = (argv: readonly string[]): string[] =>
  schemeAddresses(argv).map((address) => getOnlinePageUrl() + queryOf(address));

export function pageList() {
  const [address = ''] = schemeAddresses(host.app.settings.argv ?? process.argv);
  return {
    launch: APP_CONFIG.pageLaunch,
    error: APP_CONFIG.pageError,
    offline: APP_CONFIG.pageOffline,
    checkNewWork: APP_CONFIG.pageCheckNetWork,
    online: getOnlinePageUrl() + queryOf(address),
  };
}

/** A local path as part of an address; addresses of the web stay as they are. */
export function unCode(url: string): string {
  const text = isWebAddress(url)
    ? url
    : [...url.replaceAll('\\', '/')]
        .map((one) => (/[\uff00-\uffff/:]/.test(one) ? one : encodeURIComponent(one)))
        .join('');
  BeforeClassLog.info('[课前页]打开页面URL转码：', text);
  return text;
}

/** The same as something that a window can open. */
export function openable(url: string): string {
  const text = unCode(url);
  if (isWebAddress(text) || text.startsWith('file:')) return text;
  return `file://${text.startsWith('/') ? '' : '/'}${text}`;
}

/** Pages that are still asked from the school's former main host come from its teaching site. */
export function withoutFormerHost(url: string): string {
  const appHost = get('appHost');
  const isFormer = URL.canParse(appHost) && new URL(appHost).host === get('formerAppHost');
  return isFormer ? url.replace(appHost, JX) : url;
}
