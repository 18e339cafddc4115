// What differs from one deployment to the next.

export const settings = {
  logOrigin: 'https://api.korvani.test',
  ruleOrigin: 'https://static.korvani.test',
  testPlatformOrigin: 'https://api.korvani.test',
  /** The log service reads phone numbers back with the same three values. */
  scrambling: { exponent: 7, modulus: 35_124_173, digits: 'qWeRtYuIoP' },
  /** The school's mobile apps: platform name by their mark in the user agent. */
  apps: { korvani_app: 'korvaniAPP' },
};
