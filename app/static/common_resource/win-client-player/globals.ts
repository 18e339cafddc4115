// What the widgets of the page read from its window.
import { getUrlParam } from '@kit/query';
import { GLOBAL_VUE } from '@kit/widgets/base/bus';

/** 0 where the address names none. */
export const VERSION_CODE = Number(getUrlParam('versionCode')) || 0;

/** From which version of the client on it has what a page wants to use. */
const FEATURE_LIST = {
  cache: (version: number): boolean => version > 9,
  networkErrTip: (version: number): boolean => version > 9,
  showUpadte: (version: number): boolean => version >= 12,
  handoutNameOptimization: (version: number): boolean => version >= 12,
  showSign: (version: number): boolean => version >= 13,
};

export const canUpdate = FEATURE_LIST.showUpadte(VERSION_CODE);
export const canProtectEyes = VERSION_CODE >= 69;

const globals = { GLOBAL_VUE, IS_PLAYER: true, VERSION_CODE, FEATURE_LIST, PLAYER_TYPE: 2 };
Object.assign(window, globals);

declare global {
  interface Window {
    /** The page itself sets it: 1 is the page that shows the teacher apart. */
    screenConfig?: { screenSwitch: 0 | 1 };
  }
}

export const isThreeSplit = window.screenConfig?.screenSwitch === 1;

/** The client marks the address of a page that it opens without network. */
export const isOffline = location.href.includes('/elearning/course/local_videoplayer');
