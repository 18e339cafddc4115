// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { getUrlParam } from './query';
import { resolveImageUrl } from './resolveImageUrl';
import { isSchoolAddress } from './school';

// The address carries two queries, one before the # and one inside the hash route. The first gives
// os, decoded from mac%20os to mac os, while env stands behind the # and so reads as null.
test('a query is read in front of the hash only', () => {
  history.replaceState(null, '', '/home?os=mac%20os#/my?env=test');
  expect([getUrlParam('os'), getUrlParam('env')]).toEqual(['mac os', null]);
});

// Full addresses, data URLs and names with an extension come back as they are. A bare name gets
// the given host and .jpg, but the prefixes krv and qa outrank that host, and digits after krv
// choose the server, so krv12_a goes to img12. The row with httpcat shows that starting with http
// does not make a name an address.
test.each([
  ['', 'https://own/', ''],
  [undefined, '', ''],
  ['https://a.test/x?y', '', 'https://a.test/x?y'],
  ['data:image/png;base64,AA', '', 'data:image/png;base64,AA'],
  ['faces/cat.PNG', '', 'faces/cat.PNG'],
  ['httpcat', '', 'https://static.korvani.test/pictures/httpcat.jpg'],
  ['bare', 'https://own/', 'https://own/bare.jpg'],
  ['krv_1', 'https://own/', 'https://static.korvani.test/pictures/krv_1.jpg'],
  ['qa_1', 'https://own/', 'https://static-test.korvani.test/pictures/qa_1.jpg'],
  ['krv12_a', '', 'https://img12.korvani.test/pictures/krv12_a.jpg'],
])('the picture %j with the host "%s"', (name, host, url) => expect(resolveImageUrl(name, host)).toBe(url));

test.each([
  ['https://course.korvani.test/classroom/', true],
  ['https://velkina.test/', true],
  ['http://course.korvani.test/', false],
  ['https://notkorvani.test/', false],
  ['https://korvani.test.elsewhere.test/', false],
  ['https://korvani.test@elsewhere.test/', false],
  ['javascript://korvani.test/%0aalert(1)', false],
  ['/classroom/', false],
])('%s is the school’s: %s', (url, is) => expect(isSchoolAddress(url)).toBe(is));
