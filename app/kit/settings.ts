// What differs between deployments and several applications need. Their own settings include these.
import { schoolDomains } from '../preload/velk-win-page/sdk/settings';

export const settings = {
  schoolDomains,
  /** The school's time zone. Lessons have its days and times of day, also for pupils abroad. */
  timeZone: 'Asia/Shanghai',
  /**
   * Lets testers follow the records of one device on the test platform: a page then begins a test if its address has
   * `isTrackTest=1&connectCode=CODE`. It must be off for pupils, because any outside link can write that address.
   */
  allowTestByAddress: false,
  imageHost: 'https://static.korvani.test/pictures/',
  testImageHost: 'https://static-test.korvani.test/pictures/',
  numberedImageHost: (digits: string) => `https://img${digits}.korvani.test/pictures/`,
};
