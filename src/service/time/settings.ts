import { CORE_DOMAIN, DIRECTORY_PORTAL, runtimeConfig, SEARCH_PORTAL } from '@/config';

/** Sites whose answers tell the time, in the order in which they are asked. */
export const testUrl: readonly string[] = [SEARCH_PORTAL, DIRECTORY_PORTAL, CORE_DOMAIN[0]];

/** Asked when no site answers. The runtime file's list `ntpServers` takes the place of these names. */
export const ntpServers: readonly string[] = (runtimeConfig as { ntpServers?: string[] }).ntpServers ?? [
  'time.institute.test',
  'ntp.university.test',
  'time-a.institute.test',
  'time-b.institute.test',
  'clock.frequency-division.test',
  'time.institute-university.test',
];

/** Sites that are tried before the time servers. */
export const MAX_COUNTER = 3;

/** Two hours: a system clock that is further off is set. */
export const DIFF_TIME = 7_200_000;
