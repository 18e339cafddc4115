import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { JX } from '@/apis';
import { studentAppConfig } from '@/config/studentAppConfig';
import { host } from '@/shell';
import { isMac } from '@/utils/platform';
import { getOnlinePageUrl, openable, pageList, pagesForArguments, withoutFormerHost } from './pages';

beforeAll(() => studentAppConfig._bootstrap());
afterEach(() => vi.useRealTimers());

test.each([
  ['/opt/school/index.html', 'file:///opt/school/index.html'],
  ['/home/李 明/100% #1?.html', 'file:///home/%E6%9D%8E%20%E6%98%8E/100%25%20%231%3F.html'],
  ['C:\\Users\\me\\😀.html', 'file:///C:/Users/me/%F0%9F%98%80.html'],
  // A path that only contains such letters is not a web address.
  ['/srv/https/www/index.html', 'file:///srv/https/www/index.html'],
  ['HTTPS://www.korvani.test/主页?a=1', 'HTTPS://www.korvani.test/主页?a=1'],
])('%s can be opened as %s', (path, address) => expect(openable(path)).toBe(address));

test.each([
  { appMainHome: 'home', tips: 0, start: 'https://www.korvani.test/home?', end: '' },
  { appMainHome: '/home', tips: 0, start: 'https://www.korvani.test/home?', end: '' },
  { appMainHome: 'http://other.test/x', tips: 1, start: 'http://other.test/x?', end: '&__tips__=1' },
])('the home page is asked for with the client and the time: $appMainHome', ({ appMainHome, tips, start, end }) => {
  vi.useFakeTimers({ now: 1234 });
  vi.spyOn(host.app, 'whenReady').mockReturnValue(new Promise(() => {}));
  studentAppConfig._loadConfig({ ...studentAppConfig._config!, appMainHome, tips });
  expect(getOnlinePageUrl()).toBe(
    `${start}os=${isMac ? 'macos' : 'stuwin'}&versionCode=804000&isMvp=1&timestamp=1234${end}`,
  );
  vi.setSystemTime(5678);
  expect(getOnlinePageUrl()).toContain('timestamp=5678');
  studentAppConfig._bootstrap();
});

test('addresses of the scheme of the client add their query, paths with its name do not', () => {
  const argv = ['/opt/korvani/client', '--data', '/tmp/korvani?x', 'korvani://class?a=1&b=2?3', 'korvani://class'];
  const [withQuery, plain, ...others] = pagesForArguments(argv);
  expect(withQuery).toMatch(/&isMvp=1&timestamp=\d+&a=1&b=2\?3$/);
  expect(plain).toMatch(/&timestamp=\d+$/);
  expect(others).toEqual([]);
  expect(pageList().online).toMatch(/&timestamp=\d+$/);
});

test.each([
  ['versionCode=1&a=1&os=macos&isMvp=0&timestamp=1', '&a=1'],
  ['env=test&__tips__=1&__tipsno__=2&env', ''],
  ['%65nv=test&e\tnv=test&environment=1', '&environment=1'],
  ['env=test#/cache', '#/cache'],
  ['a=1#/*need\tredirect*', ''],
  ['a=1#/course-detail?courseId=1', '&a=1#/course-detail?courseId=1'],
  ['#/course-detail/daoxue-video?courseId=1&videoUrl=a?b', '&#/course-detail/daoxue-video?courseId=1'],
  ['#/course-detail/daoxue-video?%76ideo\tUrl=a&courseId=1', '&#/course-detail/daoxue-video?courseId=1'],
])('a link with the query %s cannot speak for the client', (query, added) => {
  vi.useFakeTimers({ now: 1234 });
  expect(pagesForArguments([`korvani://class?${query}`])).toEqual([getOnlinePageUrl() + added]);
});

test('pages of the former main host come from the teaching site', () => {
  const url = 'https://www.korvani.test/home?a=1';
  expect(withoutFormerHost(url)).toBe(url);
  studentAppConfig._set('formerAppHost', 'www.korvani.test');
  expect(withoutFormerHost(url)).toBe(`${JX}/home?a=1`);
  studentAppConfig._bootstrap();
});
