// What differs from one deployment to the next.
import { hosts } from '../settings';

export const settings = {
  logOrigin: `https://${hosts.api}`,
  ruleOrigin: `https://${hosts.static}`,
  testPlatformOrigin: `https://${hosts.api}`,
  /** The log service needs the same three values to read phone numbers. */
  scrambling: { exponent: 7, modulus: 35_124_173, digits: 'qWeRtYuIoP' },
  /** The platform name of each mobile app of the school, by the app's mark in the user agent. */
  apps: { korvani_app: 'korvaniAPP' },
};
