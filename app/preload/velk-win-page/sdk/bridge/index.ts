// The page-bridge SDK. With it a page asks its host program for native work, and receives page events.
import { currentBuild } from './builds';

export type { ActionPromise, Callback, PageEvent, Params, Reply, RequestRecord, Route } from './types';

// prettier-ignore
export const {
  hybrid, bridge, postMessageHybrid, iframeHybrid, removeCallback, canUseCommon, jsBridgeInfo, terminalCheck,
  openWindow, core_openWindow, openUrl, core_openUrl, windowConfig, openBrowser, goBack, core_goBack, pageTo,
  share, core_share, login, core_login, checkLogin, nativeLog, fetchImg, dial, downloader, copyText, imgBrowser,
  audio, core_audio, showDialog, core_showDialog, netType, getCommonParameters, core_getCommonParameters,
  isAppInstalled, removeNativeLoading, commonPay, setStorage, getStorage, showDebuger,
  request, core_request, pureRequest, transformCacheUrl,
  listen, trigger, remove, onPageEnter, onPageLeave, onPageDestroy, onPagePullFresh, onNativeCallback, ActionType,
} = currentBuild(async (config) => (await import('axios')).default(config));
