// Where the page runs, according to its user agent.
import { mobileApps } from './settings';
import type { Callback, Given, Params, SharedWindow } from './types';

export const shared = window as unknown as SharedWindow;

/** Separates parameters and callback, since a call may leave out either. Pages also pass null for "none". */
export const split = (params: Given | null, callback?: Callback | null): [Params | undefined, Callback | undefined] =>
  typeof params === 'function' ? [undefined, params] : [params ?? undefined, callback ?? undefined];

export const tell = (callback: Callback | undefined, ...values: unknown[]): void =>
  (callback as ((...values: unknown[]) => void) | undefined)?.(...values);

/** Gives `outer` the `remove` function of `inner`, so that it is kept as long as the callback that it wraps. */
export const inFrontOf = (inner: Callback | undefined, outer: Callback): Callback =>
  inner?.remove ? Object.assign(outer, { remove: inner.remove }) : outer;

export const nativeBridge = () => shared.KRVJSBridge ?? shared.webkit?.messageHandlers?.KRVJSBridge;

// eslint-disable-next-line no-console -- The SDK's texts are for a developer's console.
export const print = (...values: unknown[]): void => console.log(...values);

const MOBILE = ['android', 'webos', 'iphone', 'ipod', 'blackberry'];

const words = {
  isAndroid: ['android', 'adr'],
  isIPhone: ['iphone'],
  isIPad: ['ipad'],
  isInCommonApp: ['jsbridge_vc'],
  isInEXEApp: ['s_kyform_vc'],
  isInWeixin: ['micromessenger'],
  isInQQ: ['qq'],
  isInWeibo: ['weibo'],
  isInMobile: MOBILE,
  isInIos: ['iphone', 'ipod', 'ios'],
  isInXCX: ['xcx'],
};

const appPlatforms: [string, string[]][] = [
  ...mobileApps.map(({ plat, marker }): [string, string[]] => [plat, [marker]]),
  ['commonAPP', words.isInCommonApp],
];

const platforms: [string, string[]][] = [
  ...appPlatforms,
  ['EXE', words.isInEXEApp],
  ['Wechat', words.isInWeixin],
  ['WAP', MOBILE],
  ['XCX', words.isInXCX],
];

function checkTerminal(agent: string) {
  const has = (some: string[]): boolean => some.some((word) => agent.includes(word));
  const tests = Object.fromEntries(Object.entries(words).map(([name, some]) => [name, () => has(some)]));
  const isHandheld = has([...words.isAndroid, ...words.isIPhone, ...words.isIPad]);
  const terminalCheck = {
    ...(tests as Record<keyof typeof words, () => boolean>),
    getSystem: (): 'android' | 'iphone' => (has(words.isAndroid) ? 'android' : 'iphone'),
    isProduction: () => ['kyform', 'orvatask'].find((word) => agent.includes(word)) ?? 'unknow',
    getPlat: () => platforms.find(([, some]) => has(some))?.[0] ?? 'PC',
    isInApp: () => isHandheld && appPlatforms.some(([, some]) => has(some)),
  };
  return { terminalCheck, isHandheld };
}

export interface BridgeInfo {
  isNewJsBridge?: boolean;
  jsBridge_isNewJsBridge?: boolean | string;
  jsBridge_vc?: string;
  jsBridge_os_version?: string;
  jsBridge_vcnum?: number;
}

function readBridgeInfo(agent: string, isOlder: boolean): BridgeInfo {
  const names = ['jsBridge_vc/', 'jsBridge_os_version/', ...(isOlder ? ['jsBridge_isNewJsBridge/'] : [])];
  const tokens = agent.split(' ').filter((token) => names.some((name) => token.includes(name)));
  const info = Object.fromEntries(tokens.map((token) => token.split('/'))) as BridgeInfo;
  if (info.jsBridge_vc) info.jsBridge_vcnum = Number(info.jsBridge_vc.replaceAll('.', ''));
  if (!isOlder)
    info.isNewJsBridge = info.jsBridge_isNewJsBridge = /krv_jsbridge\/1|jsBridge_isNewJsBridge\/1/i.test(agent);
  else if (info.jsBridge_isNewJsBridge === '1') info.isNewJsBridge = true;
  return info;
}

function wantsDebugTexts(): boolean {
  try {
    return localStorage.getItem('hsclog') === '1';
  } catch {
    // A sandboxed frame has no storage.
    return false;
  }
}

export type Surroundings = ReturnType<typeof lookAround>;

export function lookAround(isOlder: boolean) {
  const agent = navigator.userAgent.toLowerCase();
  const { terminalCheck, isHandheld } = checkTerminal(agent);
  const jsBridgeInfo = readBridgeInfo(navigator.userAgent, isOlder);
  return {
    isOlder,
    debug: isOlder || wantsDebugTexts() ? print : () => {},
    terminalCheck,
    jsBridgeInfo,
    /** NaN without a bridge, so that every comparison with a version is false. */
    version: jsBridgeInfo.jsBridge_vcnum ?? NaN,
    isInApp: isOlder ? isHandheld && agent.indexOf('_vc') > 0 : terminalCheck.isInApp(),
    /** Whether the host is one of the school's own desktop programs. There the parent page relays calls. */
    isOwnProduct: isOlder ? /s_kyform|k_orvatask/.test(agent) : terminalCheck.isProduction() !== 'unknow',
    /** Android before 4.2, whose native bridge object is not safe to use. */
    isOldAndroid: terminalCheck.isAndroid() && Number(jsBridgeInfo.jsBridge_os_version?.slice(0, 3) ?? 10) < 4.2,
  };
}
