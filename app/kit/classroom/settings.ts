// What differs from one deployment to the next.
import { hosts, testHosts } from '../../preload/velk-win-page/sdk/settings';
import { settings as shared } from '../settings';

export const settings = {
  ...shared,
  testDomains: testHosts.endings,
  statisticsOrigin: `https://${hosts.statistics}`,
  /** The number of the school's customer service, as pupils see it. */
  servicePhone: '400-000-0000',
};
