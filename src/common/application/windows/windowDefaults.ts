import { APP_CONFIG } from '@/config/businessConfig';
import type { Size, WindowOptions } from '@/shell';

/** A home or room page that shows nothing within this time counts as failed. */
export const SHOW_WITHIN_MS = 20_000;

/** The size of home and room windows that do not fill the screen. */
export const USUAL_SIZE: Readonly<Size> = { width: 1070, height: 680 };

/** The default options of home and room windows. Their first size is also their smallest one. */
export const windowDefaults = (width = USUAL_SIZE.width, height = USUAL_SIZE.height): WindowOptions => ({
  width,
  height,
  minWidth: width,
  minHeight: height,
  title: APP_CONFIG.windowTitle,
  icon: APP_CONFIG.windowIcon,
});
