import { expect, test } from 'vitest';
import { kindOf } from './rights';

const hosts = { hosts: ['www.school.test', 'http://dev.school.test:3000'], serviceHosts: ['*.store.school.test'] };

test.each([
  ['https://client.invalid', 'own'],
  ['https://www.school.test:8443', 'school'],
  ['http://dev.school.test:3000', 'school'],
  ['https://a.store.school.test', 'service'],
  ['https://app.ashvane.invalid', 'scheme'],
  ['http://127.0.0.1:8889', 'machine'],
  // Anybody can answer for a plain address, and have a host with such a name.
  ['http://client.invalid', 'stranger'],
  ['http://www.school.test', 'stranger'],
  ['http://app.ashvane.invalid', 'stranger'],
  ['https://client.invalid.stranger.test', 'stranger'],
  ['https://app.ashvane.invalid.stranger.test', 'stranger'],
  ['https://www.school.test.stranger.test', 'stranger'],
  ['https://127.0.0.1.stranger.test', 'stranger'],
  ['null', 'stranger'],
])('a document of the origin %s is of the kind "%s"', (origin, kind) => {
  expect(kindOf(origin, hosts)).toBe(kind);
});
