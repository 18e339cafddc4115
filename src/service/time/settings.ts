import { CORE_DOMAIN } from '@/config/coreConfig';
import { DIRECTORY_PORTAL, SEARCH_PORTAL } from '@/apis';

/** Sites whose answers contain the time, in the order in which they are asked. */
export const testUrl: readonly string[] = [SEARCH_PORTAL, DIRECTORY_PORTAL, CORE_DOMAIN[0]];

/** How many of these sites are tried before the time servers. */
export const MAX_COUNTER = 3;

/** Two hours. The client sets a system clock that is further off. */
export const DIFF_TIME = 7_200_000;
