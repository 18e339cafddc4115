import type { ZI2Dodeve } from './ZI2Dodeve';

declare global {
  interface Window {
    /** The page API of the second generation. */
    ZI2Dodeve?: Partial<ZI2Dodeve>;
  }
}

/** Who asks, as most requests tell it. */
export const ids = (): { bwId?: number; bvId?: number } => ({
  bwId: window.ZI2Dodeve?.__browserWindowId__,
  bvId: window.ZI2Dodeve?.__containerId__,
});
