import type { PageOptions, WindowOptions as HostWindowOptions } from '@/shell';
import { isWin7 } from '@/utils/platform';
import { runtimeConfig } from './runtimeConfig';

// Options of the windows. Callers copy them before they change a member. The host decides about frames and about the
// browser's page settings: its windows have no frame, and pages reach the client only through the page API.

/** Room window and offline room. */
export const WindowOptions: Readonly<HostWindowOptions> = {
  width: 1024,
  height: 768,
  transparent: true,
  fullscreen: true,
  backgroundColor: isWin7 ? '#8372FF' : '#00000000',
  resizable: false,
  movable: false,
  minimizable: false,
  maximizable: false,
  title: runtimeConfig.appTitle,
};

/** Three-split-screen live window. */
export const SanLiveWindowOptions: Readonly<HostWindowOptions> = {
  movable: false,
  resizable: true,
  show: false,
  title: runtimeConfig.appTitle,
};

export const BW_OPTIONS: Readonly<HostWindowOptions> = { width: 1024, height: 768 };

/** Defaults for the pages of windows. */
export const BW_WEB_PREFERENCE_OPTIONS: Readonly<PageOptions> = {};
/** The same for embedded views. @offered */
export const BV_WEB_PREFERENCE_OPTIONS: Readonly<PageOptions> = {};
