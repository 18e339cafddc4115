// Global variables that the page's widgets read.
import { getUrlParam } from '@kit/query';
import { GLOBAL_VUE } from '@kit/widgets/base/bus';

/** The client's version from the page's address, or 0. */
export const VERSION_CODE = Number(getUrlParam('versionCode')) || 0;

/** The first version of the client that has each feature. */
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
    /** Set in the page's HTML file. 1 means that the page shows the teacher separately. */
    screenConfig?: { screenSwitch: 0 | 1 };
  }
}

export const isThreeSplit = window.screenConfig?.screenSwitch === 1;

/** The client uses this path for pages that it opens without a network. */
export const isOffline = location.href.includes('/elearning/course/local_videoplayer');
