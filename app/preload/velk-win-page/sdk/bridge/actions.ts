// The SDK's operations, one for each action of the host.
import { type Calls, judge } from './calls';
import { mobileApps, webViewClasses } from './settings';
import { print, shared, split, type Surroundings, tell } from './surroundings';
import type { ActionPromise, Callback, Given, Params, Reply } from './types';
import { FIRST_VERSION } from './versions';

interface PlainAction {
  action: string;
  /** Makes the host's parameters from the caller's. Without it they are sent unchanged. */
  sends?: (params?: Params) => Params | undefined;
  /** The same for the older build, if that differs. */
  olderSends?: (params?: Params) => Params | undefined;
}

const nothing = (): undefined => undefined;
const over = (defaults: Params) => (params?: Params) => ({ ...defaults, ...params });
const all = (value: unknown, names: string): Params =>
  Object.fromEntries(names.split(' ').map((name) => [name, value]));

const olderWindow = {
  ...all('', 'pageUrl title navBarBgColor'),
  ...all(0, 'swapBack hideStatusBar hideNavBar screenDirection staBarStyle showShareBtn allLight'),
};

const olderShare = {
  style: 0,
  ...all('', 'title content contentWeibo url imgBase64 imgUrl origin fileExtension'),
  shotScreen: 0,
  channelArray: [0, 1, 2, 3, 4],
  directChannel: -1,
};

const plainActions = {
  openBrowser: { action: 'core_openBrowser' },
  goBack: { action: 'core_exit', sends: over({ backWindow: 0 }) },
  share: { action: 'core_share', olderSends: over(olderShare) },
  login: { action: 'core_login' },
  checkLogin: { action: 'core_isLogin', olderSends: nothing },
  nativeLog: { action: 'core_statlog', olderSends: over({}) },
  fetchImg: { action: 'core_fetchImg' },
  dial: { action: 'core_dial' },
  downloader: { action: 'core_downloader', olderSends: over({ url: '', type: 0 }) },
  copyText: { action: 'core_copyToClipboard', olderSends: over({ content: '', hint: '' }) },
  imgBrowser: { action: 'core_showImgBrowser' },
  showDialog: { action: 'core_showDialog', olderSends: over({ title: '' }) },
  netType: { action: 'core_netStatus', olderSends: nothing },
  getCommonParameters: { action: 'core_commonData', sends: () => ({}) },
  isAppInstalled: { action: 'core_isAppInstalled', olderSends: (params) => ({ url: params?.url }) },
  removeNativeLoading: { action: 'core_removeLoading', sends: nothing },
  commonPay: { action: 'core_FIRE' },
  setStorage: { action: 'core_storage' },
  getStorage: { action: 'core_getStorage' },
  showDebuger: { action: 'core_showDebuger', sends: nothing },
} satisfies Record<string, PlainAction>;

export type Operation = (params?: Given, callback?: Callback) => ActionPromise;

interface WindowConfig extends Params {
  shareCallBack?: Callback;
  dialogCallback?: Callback;
}

const audioStatus = { 200: 'success', 202: 'complete', 403: 'interrupt' } as const;

type Playing = Partial<Record<'success' | 'complete' | 'interrupt' | 'error' | 'notFound', Callback>> & {
  data?: Params;
};

/** Adds the web-view classes in which the new window opens to the caller's parameters. */
function withClasses(params: Params | undefined, classes: Params): Params {
  const { classType, ...own } = (params?.businessData ?? {}) as { classType?: { ios?: number; android?: number } };
  const chosen = classType && {
    className_ios: webViewClasses.ios[classType.ios ?? 0],
    className_android: webViewClasses.android[classType.android ?? 0],
  };
  return { ...params, businessData: { ...classes, ...own, ...chosen } };
}

function windowOperations(here: Surroundings, { hostAction, postMessageHybrid }: Calls) {
  const { isOlder, terminalCheck } = here;
  const app = mobileApps.find(({ plat }) => plat === terminalCheck.getPlat());
  const namesAndroidClass = terminalCheck.isAndroid() && here.version < 230;
  const defaults = (kind: 'openWindow' | 'openUrl'): Params =>
    isOlder
      ? {}
      : { className_ios: app?.[kind].ios ?? '', className_android: (namesAndroidClass && app?.[kind].android) || '' };
  if (!isOlder) print('plat', terminalCheck.getPlat(), app?.openWindow.ios ?? '');
  const urlClasses = shared.getOpenWindowClassName?.() ?? defaults('openUrl');
  let pagesClasses: Params | undefined;

  const openWindow: Operation = (...given) => {
    const [params, callback] = split(given[0], given[1]);
    pagesClasses ??= shared.getOpenWindowClassName?.();
    const classes = pagesClasses ?? defaults('openWindow');
    const sent = withClasses(isOlder ? { ...olderWindow, ...params } : params, classes);
    print('调用winClassName', pagesClasses, '最终winClassName', classes, 'params', sent);
    return hostAction('core_openWindow', sent, callback);
  };

  const openUrl: Operation = (...given) => {
    const [params, callback] = split(given[0], given[1]);
    return hostAction('core_openUrl', withClasses(params, urlClasses), callback);
  };

  function windowConfig(...given: [(WindowConfig | Callback)?, Callback?]): Promise<Params> {
    const [config = {}, callback] = split(given[0], given[1]);
    const leave = isOlder ? () => void postMessageHybrid('core_exit', { backWindow: 1 }) : undefined;
    const { shareCallBack, dialogCallback = leave, ...params } = config as WindowConfig;
    /** Passes events of the share button and the dialog to their callbacks. Returns whether this was such an event. */
    const isEvent = (data: Params): boolean => {
      const isShare = (data.result as number) + 1 > 0;
      if (isShare || data.res) tell(isShare ? shareCallBack : dialogCallback, data);
      return isShare || Boolean(data.res);
    };
    if (!isOlder) {
      return hostAction('core_windowConfig', params, (result: Reply) => {
        isEvent(result.data ?? result);
        tell(callback, result);
      });
    }
    return new Promise((resolve, reject) => {
      postMessageHybrid('core_windowConfig', params, (reply?: Reply) => {
        const data = reply?.data ?? {};
        if (isEvent(data)) return;
        const { isGood, result } = judge(data);
        (isGood ? resolve : reject)(result);
        tell(callback, result);
      });
    });
  }

  return { openWindow, openUrl, windowConfig };
}

export function createActions(here: Surroundings, calls: Calls) {
  const operation =
    ({ action, sends = (params) => params, olderSends = sends }: PlainAction): Operation =>
    (...given) => {
      const [params, callback] = split(given[0], given[1]);
      return calls.hostAction(action, (here.isOlder ? olderSends : sends)(params), callback);
    };
  const plain = Object.fromEntries(Object.entries(plainActions).map(([name, row]) => [name, operation(row)]));

  /** The host reports every change of the playback to the same callback. */
  function audio(playing: Playing = {}): void {
    const { srcName, ...params }: Params = { playStatus: 1, url: '', loop: 0, interrupt: 1, ...playing.data };
    if (srcName) params.url = srcName;
    const hear = (reply: Reply): void => {
      const result = here.isOlder ? (reply.data ?? {}) : judge(reply).result;
      tell(playing[audioStatus[Number(result.code) as keyof typeof audioStatus] ?? 'error'], result);
      if (Number((here.isOlder ? reply : result).code) === 404) tell(playing.notFound, result);
    };
    calls.postMessageHybrid('core_audioDisplay', params, Object.assign(hear, { remove: () => {} }));
  }

  async function olderCommonPay(...given: [Given?, Callback?]): Promise<Params> {
    if (here.version >= FIRST_VERSION) return plain.commonPay(...given);
    const refusal = { code: 404, errcode: 404 };
    tell(split(given[0], given[1])[1], refusal);
    // eslint-disable-next-line @typescript-eslint/only-throw-error -- Callers expect a host's reply here, not an error.
    throw refusal;
  }

  const operations = plain as Record<keyof typeof plainActions, Operation>;
  return { ...operations, ...windowOperations(here, calls), audio, olderCommonPay };
}
