// What differs between deployments and several applications need. Their own settings include these.
import { hosts, schoolDomains, testHosts } from '../preload/velk-win-page/sdk/settings';

export const settings = {
  schoolDomains,
  /** The school's name, as pages show it beside its mark. */
  schoolName: '柯瓦尼网校',
  /** The `appId` in the school's runtime file. If the client has another one, pages show another product's name. */
  appId: 'winkorvani',
  /** The school's time zone. Lessons have its days and times of day, also for pupils abroad. */
  timeZone: 'Asia/Shanghai',
  /**
   * Lets testers follow the records of one device on the test platform: a page then begins a test if its address has
   * `isTrackTest=1&connectCode=CODE`. It must be off for pupils, because any outside link can write that address.
   */
  allowTestByAddress: false,
  imageHost: `https://${hosts.static}/pictures/`,
  testImageHost: `https://${testHosts.pictures}/pictures/`,
  numberedImageHost: (digits: string) => `https://${hosts.numberedPictures(digits)}/pictures/`,
};
