import { runtimeConfig } from '@/config';

/** Tells the school's servers which client a request comes from: as a header, and in rewritten addresses as a query. */
export const SOURCE_KEY = 'na__krv_source__';

export const sourceValue: string = runtimeConfig.appId;
