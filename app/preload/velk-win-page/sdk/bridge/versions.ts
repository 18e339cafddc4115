import { nativeBridge, type Surroundings } from './surroundings';

/** The first bridge version that pages may use. */
export const FIRST_VERSION = 210;

const rows: [android: number, iphone: number, operations: string][] = [
  [
    210,
    210,
    `openBrowser windowConfig core_openWindow openWindow core_share share checkLogin core_login login nativeLog fetchImg
     dial downloader copyText imgBrowser core_audio audio core_showDialog showDialog netType core_getCommonParameters
     getCommonParameters isAppInstalled removeNativeLoading hybrid commonPay onPageEnter onPageLeave onPageDestroy
     onPagePullFresh onNativeCallback`,
  ],
  [210, 231, 'core_goBack goBack'],
  [210, 230, 'pageTo'],
  [231, 230, 'core_request request'],
  [234, 234, 'setStorage getStorage'],
];

/** The first bridge version of each system that knows an operation. */
const minimum = new Map(
  rows.flatMap(([android, iphone, names]) => names.split(/\s+/).map((name) => [name, { android, iphone }] as const)),
);

export const hasOperation = ({ version, terminalCheck }: Surroundings, operation: string): boolean =>
  version >= (minimum.get(operation)?.[terminalCheck.getSystem()] ?? Infinity);

export const hasVersion = ({ jsBridgeInfo, version, isOldAndroid }: Surroundings, least: number): boolean =>
  jsBridgeInfo.isNewJsBridge === true && version >= least && !isOldAndroid;

/** Whether the native bridge can be used, and knows the operation if one is given. */
export const canUse = (here: Surroundings, operation?: string): boolean =>
  hasVersion(here, FIRST_VERSION) && nativeBridge() !== undefined && (!operation || hasOperation(here, operation));
