import { expect, it } from 'vitest';
import { isSchoolHost } from './schoolHosts';

it.each([
  ['www.korvani.test', true],
  ['Velkina.test:8443', true],
  ['upload.korvani.test', true],
  // By the runtime file's "*.korvani.test"
  ['a.b.korvani.test', true],
  ['evilkorvani.test', false],
  ['velkina.test.evil.test', false],
  ['a.velkina.test', false],
  ['ip-lookup.test', false],
  ['', false],
])('%s is the school’s: %s', (host, answer) => {
  expect(isSchoolHost(host)).toBe(answer);
});
