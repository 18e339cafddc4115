import { expect, test } from 'vitest';
import { onAppHost } from './http';

const school = 'https://www.school.test';

test.each([
  ['/api/x?a=1', `${school}/`, `${school}/api/x?a=1`],
  ['/api/x', school, `${school}/api/x`],
  ['api/x', `${school}/`, `${school}/api/x`],
  ['//elsewhere.test/x', school, `${school}//elsewhere.test/x`],
])('%s lies on the main host %s', (path, appHost, address) => {
  expect(onAppHost(path, appHost)).toBe(address);
});

test.each(['@elsewhere.test/x', '.elsewhere.test/x', ':8443/x', ':x@elsewhere.test/', '-school.test/x'])(
  '%s leads away from the main host',
  (path) => {
    expect(() => onAppHost(path, school)).toThrow('not an address of the school');
  },
);
