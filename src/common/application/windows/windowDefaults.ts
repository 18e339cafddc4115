import { APP_CONFIG } from '@/config/businessConfig';
import type { WindowOptions } from '@/shell';

/** A home or room page that shows nothing within this time counts as failed. */
export const SHOW_WITHIN_MS = 20_000;

/** The default options of home and room windows. Their first size is also their smallest one. */
export const windowDefaults = (width = 1070, height = 680): WindowOptions => ({
  width,
  height,
  minWidth: width,
  minHeight: height,
  title: APP_CONFIG.windowTitle,
  icon: APP_CONFIG.windowIcon,
});
