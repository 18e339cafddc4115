import { expect, it } from 'vitest';
import { isNearby } from './nearby';

it('knows this machine and its network by all of their names', () => {
  const near = [
    'http://127.0.0.1:8889/a',
    'http://2130706433/',
    'http://0/',
    'http://LOCALHOST./',
    'https://a.localhost',
    'http://printer.local',
    'http://router/',
    'http://192.168.1.1',
    'http://172.31.0.1',
    'http://[::1]:80/',
    'http://[::ffff:10.0.0.1]/',
    'http://[fe80::1]/',
  ];
  const far = [
    'https://www.school.test',
    'http://172.32.0.1',
    'http://[2001:db8::1]/',
    'https://localhost.school.test',
    '',
  ];
  expect([...near, ...far].filter(isNearby)).toEqual(near);
});
