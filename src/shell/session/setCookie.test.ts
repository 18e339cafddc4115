import { expect, it } from 'vitest';
import { parseSetCookie } from './setCookie';

const url = 'https://www.school.test/a/b?c=/d';
const plain = { url, name: 'a', value: '1', path: '/a', secure: false, httpOnly: false };

it.each<[line: string, cookie: object]>([
  ['a=1', plain],
  ['a=b=c; path=x', { ...plain, value: 'b=c' }],
  ['1; Path=/', { ...plain, name: '', path: '/' }],
  [
    'a=1; Domain=school.test; Path=/x; SECURE; HttpOnly; samesite=none; Expires=Thu, 01 Jan 2099 00:00:00 GMT',
    {
      ...plain,
      domain: '.school.test',
      path: '/x',
      secure: true,
      httpOnly: true,
      sameSite: 'None',
      expires: 4070908800,
    },
  ],
  ['a=1; Expires=Thu, 01 Jan 1970 00:00:00 GMT', { ...plain, expires: 1 }],
  [
    'a=1; Max-Age=0; Expires=Thu, 01 Jan 2099 00:00:00 GMT',
    { ...plain, expires: expect.closeTo(Date.now() / 1000, -2) as number },
  ],
])('reads %j', (line, cookie) => {
  expect(parseSetCookie(url, line)).toEqual(cookie);
});

it.each([
  ['https://a.test/', '/'],
  ['https://a.test/x', '/'],
  ['https://a.test/x/', '/x'],
])('a cookie of %s is for %s', (address, path) => {
  expect(parseSetCookie(address, 'a=1').path).toBe(path);
});
