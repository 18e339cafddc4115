/** How often a failing method is tried, and after how many failures a check uses its fallback. */
export const MAX_RETRY_COUNTER = 3;

/** Query flag that keeps the cloud rules away from an address. */
export const IGNORE_CLOUD_MATCH = 'pc_ignore_cloud_match';

/** Marker of the test environment, as a cookie and as a query parameter. */
export const TIPS = '__tips__';
