// What differs from one deployment to the next.
import { settings as shared } from '../settings';

export const settings = {
  ...shared,
  /** Where the school tries its pages before pupils get them. */
  testDomains: ['docker.korvani.test', 'test.korvani.test'],
  statisticsOrigin: 'https://stat.korvani.test',
  /** The number of the school's customer service, as pupils see it. */
  servicePhone: '400-000-0000',
};
