import { expect, it } from 'vitest';
import { isEntitled } from '@/shell/addresses/hosts';
import { addressOfCode, isPageOfSchool, isSchool, mayBePlain, schoolHosts, securely } from './schoolHosts';

it.each([
  ['https://www.korvani.test', true],
  ['https://Velkina.test:8443/a?b', true],
  ['https://pupil:word@upload.korvani.test/', true],
  // This matches "*.b.korvani.test" in the runtime file.
  ['https://a.b.korvani.test', true],
  // The runtime file names this service, which the client does not know.
  ['https://former.korvani.test', true],
  ['http://www.korvani.test', false],
  ['ftp://www.korvani.test', false],
  ['https://evilkorvani.test', false],
  ['https://www.korvani.test@evil.test/', false],
  ['https://velkina.test.evil.test', false],
  ['https://a.velkina.test', false],
  ['https://ip-lookup.test', false],
  ['blob:https://www.korvani.test/1', false],
  ['korvani.test', false],
  ['null', false],
  ['', false],
])('%s is the school’s: %s', (address, answer) => {
  expect(isSchool(address)).toBe(answer);
});

it('only the sites of the school have pages, and not the services that keep what pupils upload', () => {
  const pages = ['www.korvani.test', 'velkina.test', 'course.korvani.test', 'course2.korvani.test', 'a.b.korvani.test'];
  const services = ['upload.korvani.test', 'store.korvani.test', 'static.korvani.test'];
  const isPage = [...pages, ...services].filter((host) => isPageOfSchool(`https://${host}/`));
  expect(isPage).toEqual(pages);
});

it('an http origin counts only where it is listed as such, with its port', () => {
  const hosts = ['http://localhost:3000', 'http://*.dev.test', 'school.test'];
  const entitled = [
    'http://localhost:3000/a',
    'http://a.dev.test/',
    'http://a.dev.test:80',
    'https://school.test:3000',
  ];
  const others = ['http://localhost', 'https://localhost:3000', 'http://a.dev.test:3000', 'http://school.test'];
  expect([...entitled, ...others].filter((address) => isEntitled(address, hosts))).toEqual(entitled);
});

it('only an address on this machine may be plain, unless the runtime file names it so', () => {
  const near = ['http://localhost:3000/a', 'http://127.0.0.1', 'http://127.9.9.9:80/', 'http://[::1]:8080/'];
  const others = [
    'http://www.korvani.test/',
    'http://127.0.0.1.evil.test',
    'http://localhost.evil.test',
    'http://192.168.0.1/',
    'http://undefined:undefined',
    '',
  ];
  expect([...near, ...others].filter(mayBePlain)).toEqual(near);
});

it('an http address of the school becomes https, and no other address does', () => {
  const addresses = ['http://www.korvani.test:80/a//b?c#d', 'HTTP://velkina.test:8080/', 'http://elsewhere.test/', 'a'];
  expect(addresses.map(securely)).toEqual([
    'https://www.korvani.test/a//b?c#d',
    'https://velkina.test:8080/',
    'http://elsewhere.test/',
    'a',
  ]);
});

it('code comes over https, except from this machine and from origins that the runtime file names', () => {
  (schoolHosts as string[]).push('http://dev.test:3000');
  const addresses = [
    'http://www.korvani.test/a',
    'https://elsewhere.test/',
    'http://[::1]:80/',
    'http://dev.test:3000/',
  ];
  expect(addresses.map((address) => addressOfCode(address).href)).toEqual([
    'https://www.korvani.test/a',
    'https://elsewhere.test/',
    'http://[::1]/',
    'http://dev.test:3000/',
  ]);
  expect(() => addressOfCode('http://elsewhere.test/')).toThrow('Not over https');
});
