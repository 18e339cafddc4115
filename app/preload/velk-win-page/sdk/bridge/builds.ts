// The two builds of the SDK, put together from the same parts.
import { createActions } from './actions';
import { createCalls } from './calls';
import { ActionType, createPageEvents } from './pageEvents';
import { createRequests } from './requests';
import { createPageTo, transformCacheUrl } from './routes';
import { RouteSwitcher } from './routeSwitcher';
import { lookAround, shared } from './surroundings';
import type { Callback, Given, HttpClient } from './types';
import { canUse, hasVersion } from './versions';

/** After this time the SDK removes the app's loading view, in case the page has not. */
const LOADING_VIEW_MS = 3000;

function assemble(isOlder: boolean, http: HttpClient) {
  const here = lookAround(isOlder);
  const calls = createCalls(here);
  const { openUrl, showDebuger, olderCommonPay, ...actions } = createActions(here, calls);
  const { pureRequest, ...requests } = createRequests(here, calls, http);
  if (here.isInApp && (isOlder ? here.jsBridgeInfo.isNewJsBridge : canUse(here)))
    setTimeout(() => calls.postMessageHybrid('core_removeLoading', {}), LOADING_VIEW_MS);
  const { listen, trigger, remove, ...events } = createPageEvents(here, calls);
  const { bridge, removeCallback, postMessageHybrid, iframeHybrid } = calls;
  const { jsBridgeInfo, terminalCheck } = here;
  return {
    here,
    olderCommonPay,
    openers: { openWindow: actions.openWindow, openUrl },
    ofBoth: {
      ...actions,
      ...requests,
      ...events,
      core_openWindow: actions.openWindow,
      core_goBack: actions.goBack,
      core_share: actions.share,
      core_login: actions.login,
      core_audio: actions.audio,
      core_showDialog: actions.showDialog,
      core_getCommonParameters: actions.getCommonParameters,
      ...{ transformCacheUrl, postMessageHybrid, iframeHybrid, jsBridgeInfo, ActionType },
    },
    ofCurrent: {
      ...{ bridge, openUrl, core_openUrl: openUrl, pureRequest, showDebuger },
      ...{ listen, trigger, remove, removeCallback, terminalCheck },
    },
  };
}

export function currentBuild(http: HttpClient) {
  const { here, openers, ofBoth, ofCurrent } = assemble(false, http);
  return {
    ...ofBoth,
    ...ofCurrent,
    hybrid: (action: string, params?: Given, callback?: Callback) => ofCurrent.bridge({ action, params, callback }),
    canUseCommon: (operation?: string) => canUse(here, operation),
    pageTo: createPageTo(here, openers),
  };
}

/** Version 0.0.21-beta.1, for pages that were written before the current build. */
export function olderBuild(http: HttpClient) {
  const { here, openers, ofBoth, olderCommonPay } = assemble(true, http);
  const router = (shared.__router__ = new RouteSwitcher(here, openers, http));
  return {
    ...ofBoth,
    hybrid(action: string, params?: Given, callback?: Callback): void {
      (action.startsWith('core_') ? ofBoth.postMessageHybrid : ofBoth.iframeHybrid)(action, params, callback);
    },
    canUseCommon: (leastVersion = 0) => hasVersion(here, leastVersion),
    commonPay: olderCommonPay,
    pageTo: router.pageTo,
  };
}
