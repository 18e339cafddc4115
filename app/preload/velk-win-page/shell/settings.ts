// What differs from one deployment to the next.
import { settings as shared } from '@kit/settings';

export const settings = {
  ...shared,
  /** Pages whose host name contains the marker sign in at the test passport. */
  testHostMarker: '-test.',
  testPassportHost: 'passport-test.korvani.test',
  statisticsOrigin: 'https://api.korvani.test',
  agreements: {
    userService: 'https://static.korvani.test/agreements/userService',
    userPrivacy: 'https://static.korvani.test/agreements/userPrivacy',
    childPrivacy: 'https://static.korvani.test/agreements/childPrivacy',
    qualification: 'https://static.korvani.test/agreements/qualification',
  },
  environment: 'online',
  monitoring: { domain: 'https://api.korvani.test/apm/collect', aid: 1001, release: '1.0.0' },
};
