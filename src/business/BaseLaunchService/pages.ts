import { JX } from '@/apis';
import { isWebAddress } from '@/common/application/windows/open';
import { TO_APP_HOST } from '@/common/network/intercept/addresses';
import { APP_CONFIG } from '@/config/businessConfig';
import type { RuntimeConfig } from '@/config/runtimeTypes';
import { studentAppConfig } from '@/config/studentAppConfig';
import { host } from '@/shell';
import { BeforeClassLog } from '@/logger';
import { isMac } from '@/utils/platform';

const get = <Key extends keyof RuntimeConfig>(key: Key): RuntimeConfig[Key] => studentAppConfig._get(key);

/** Returns the school's address of the home page. It changes with every call, because it contains the time. */
export function getOnlinePageUrl(): string {
  const home = get('appMainHome');
  const address = isWebAddress(home) ? home : `${get('appHost')}/${home.replace(/^\/+/, '')}`;
  const system = isMac ? 'macos' : 'stuwin';
  return (
    `${address}?os=${system}&versionCode=${get('appVersionCode')}&isMvp=1&timestamp=${Date.now()}` +
    (get('tipsValue') ?? '')
  );
}

/** Returns the arguments of a start that are addresses of the client's own scheme. */
const schemeAddresses = (argv: readonly string[]): string[] =>
  argv.filter((arg) => arg.includes(`${get('appUrlScheme')}:`));

/**
 * Parameters that a link must not set: facts about the client, those that make the home page use other services, and a
 * video that the home page would show as one of the school's, with the record that it then sends in the pupil's name.
 */
const NOT_BY_LINK = [
  ...['os', 'versionCode', 'isMvp', 'timestamp', 'env', '__tips__', '__tipsno__'],
  ...['videoUrl', 'lmStatloginfo'],
];

/** Returns the query of an address, to be added to another query. Anybody can write such a link, so it is filtered. */
function queryOf(address: string): string {
  // The browser drops these from an address.
  const text = address.replace(/[\t\r\n]/g, '');
  const [, query, route = '', ofRoute] = /\?([^#]*)(#[^?]*)?(?:\?(.*))?/.exec(text) ?? [];
  // The home page may lie on another host than the one to which this mark leads.
  if (query === undefined || text.includes(TO_APP_HOST)) return '';
  // A page decodes the names.
  const allowedIn = (parts: string) =>
    parts.split('&').filter((part) => !NOT_BY_LINK.some((name) => new URLSearchParams(part).has(name)));
  const added = allowedIn(query)
    .map((part) => `&${part}`)
    .join('');
  return added + route + (ofRoute === undefined ? '' : `?${allowedIn(ofRoute).join('&')}`);
}

/** Returns an address of the home page for each address of the client's scheme among the arguments. */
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

/** Encodes a local path for use in an address. Web addresses stay as they are. */
export function unCode(url: string): string {
  const text = isWebAddress(url)
    ? url
    : [...url.replaceAll('\\', '/')]
        .map((one) => (/[\uff00-\uffff/:]/.test(one) ? one : encodeURIComponent(one)))
        .join('');
  BeforeClassLog.info('[课前页]打开页面URL转码：', text);
  return text;
}

/** Like `unCode`, but returns an address that a window can open. */
export function openable(url: string): string {
  const text = unCode(url);
  if (isWebAddress(text) || text.startsWith('file:')) return text;
  return `file://${text.startsWith('/') ? '' : '/'}${text}`;
}

/** Replaces the school's former main host in an address by its teaching site. */
export function withoutFormerHost(url: string): string {
  const appHost = get('appHost');
  const isFormer = URL.canParse(appHost) && new URL(appHost).host === get('formerAppHost');
  return isFormer ? url.replace(appHost, JX) : url;
}
