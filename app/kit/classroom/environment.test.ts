// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { isLocalHost, isTestDomain } from './environment';

test.each([
  ['https://www.korvani.test/', 'school'],
  ['https://velkina.test:8443/', 'school'],
  ['http://www.korvani.test/', 'school'],
  ['https://test.korvani.test/', 'test host'],
  ['https://course-docker.korvani.test:8443/', 'test host'],
  ['https://evilkorvani.test/', 'elsewhere'],
  ['https://korvani.test.elsewhere.test/', 'elsewhere'],
  ['https://test.korvani.test.elsewhere.test/', 'elsewhere'],
  ['file:///C:/client/common-ui.html', 'elsewhere'],
])('a page at %s runs on: %s', (address, place) => {
  vi.stubGlobal('location', new URL(address));
  expect([isLocalHost(), isTestDomain()]).toEqual([place === 'elsewhere', place === 'test host']);
});
