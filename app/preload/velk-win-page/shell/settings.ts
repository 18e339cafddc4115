// What differs from one deployment to the next.
import { settings as shared } from '@kit/settings';
import { hosts, testHosts } from '../sdk/settings';

export const settings = {
  ...shared,
  /** Pages whose host name contains the marker sign in at the test passport. */
  testHostMarker: '-test.',
  testPassportHost: testHosts.passport,
  statisticsOrigin: `https://${hosts.api}`,
  agreements: {
    userService: `https://${hosts.static}/agreements/userService`,
    userPrivacy: `https://${hosts.static}/agreements/userPrivacy`,
    childPrivacy: `https://${hosts.static}/agreements/childPrivacy`,
    qualification: `https://${hosts.static}/agreements/qualification`,
  },
  environment: 'online',
  monitoring: { domain: `https://${hosts.api}/apm/collect`, aid: 1001, release: '1.0.0' },
};
