import { expect, it } from 'vitest';
import { isSchoolHost } from './schoolHosts';

it.each([
  ['www.korvani.test', true],
  ['WWW.velkinora.test:8443', true],
  ['upload.korvani.test', true],
  // By the runtime file's "*.korvani.test"
  ['a.b.korvani.test', true],
  ['korvani.test', false],
  ['evilkorvani.test', false],
  ['www.velkinora.test.evil.test', false],
  ['a.www.velkinora.test', false],
  ['ip-lookup.test', false],
  ['', false],
])('%s is the school’s: %s', (host, answer) => {
  expect(isSchoolHost(host)).toBe(answer);
});
