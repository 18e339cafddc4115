// What differs between deployments and several applications need. Their own settings include these.
import { schoolDomains } from '../preload/velk-win-page/sdk/settings';

export const settings = {
  schoolDomains,
  imageHost: 'https://static.korvani.test/pictures/',
  testImageHost: 'https://static-test.korvani.test/pictures/',
  numberedImageHost: (digits: string) => `https://img${digits}.korvani.test/pictures/`,
};
