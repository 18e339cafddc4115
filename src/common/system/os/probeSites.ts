import { serviceHosts } from '@/config';

/** Sites of the school that all answer when the network is fine. */
export const probeSites: readonly string[] = [
  serviceHosts.main,
  serviceHosts.teaching,
  serviceHosts.teaching2,
  serviceHosts.notice,
].map((host) => `http://${host}/`);
