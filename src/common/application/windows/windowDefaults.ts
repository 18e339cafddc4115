import { APP_CONFIG } from '@/config/businessConfig';
import type { WindowOptions } from '@/shell';

/** A home or room page that has shown nothing for so long has failed to load. */
export const SHOW_WITHIN_MS = 20_000;

/** What home and room windows start from: never smaller than they are made. */
export const windowDefaults = (width = 1070, height = 680): WindowOptions => ({
  width,
  height,
  minWidth: width,
  minHeight: height,
  title: APP_CONFIG.windowTitle,
  icon: APP_CONFIG.windowIcon,
});
