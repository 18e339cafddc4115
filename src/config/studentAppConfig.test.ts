import { afterEach, expect, it, vi } from 'vitest';
import { host, type CookieToSet } from '@/shell';
import { AppConfig } from './studentAppConfig';
import { runtimeConfig } from './runtimeConfig';

const set = vi.fn<(cookie: CookieToSet) => Promise<void>>(() => Promise.resolve());
Object.assign(host, { session: { cookies: { set } } });
const log = vi.spyOn(console, 'log').mockImplementation(() => {});
afterEach(() => void [set.mockClear(), log.mockClear()]);

// The school's two main origins
const [main, other] = ['https://korvani.test', 'https://velkina.test'];

it.each([
  { tips: undefined, appHost: main, tipsValue: '', markers: [[main, 'undefined']] },
  {
    tips: 1,
    appHost: main,
    tipsValue: '&__tips__=1',
    markers: [
      [main, '1'],
      [other, '1'],
    ],
  },
  { tips: 0, appHost: 'https://a.test:8443', tipsValue: '', markers: [['https://a.test:8443', '0']] },
])('marks the test environment: $tips on $appHost', async ({ tips, appHost, tipsValue, markers }) => {
  const config = new AppConfig();
  config._loadConfig({ ...runtimeConfig, tips, appHost });
  expect(config._get('tipsValue')).toBe(tipsValue);
  await expect.poll(() => set).toHaveBeenCalledTimes(markers.length);
  expect(set.mock.calls.map(([cookie]) => cookie)).toEqual(
    markers.map(([url, value]) => ({ url, value, name: '__tips__', domain: new URL(url).hostname })),
  );
});

it('goes on when a marker cannot be set', async () => {
  set.mockRejectedValueOnce(new Error('refused'));
  new AppConfig()._loadConfig({ ...runtimeConfig, tips: 1, appHost: main });
  await expect.poll(() => set).toHaveBeenCalledTimes(2);
  await expect.poll(() => log).toHaveBeenCalledTimes(1);
  expect(log.mock.calls[0]).toEqual(['APPInit', 'ERROR', 'set cookie error', expect.stringContaining('refused')]);
});

it('keeps its own record and the user agent that it began with', () => {
  const config = new AppConfig();
  expect(() => config._get('appHost')).toThrow('app config is null');
  config._bootstrap();
  const userAgent =
    'Mozilla/5.0 (Windows NT 6.1; WOW64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/156.0.8078.73' +
    ' Safari/537.36 s_kyform_vc/804000 s_kyform_vcname/8.4.0 appId/pcstudent';
  expect(config._getUserAgent()).toBe(userAgent);
  config._set('appVersion', '9');
  expect([config._get('appVersion'), runtimeConfig.appVersion]).toEqual(['9', '8.4.0']);
  expect(config._getUserAgent()).toBe(userAgent);
});

it('has no user id while nobody is logged in', () => {
  const config = new AppConfig();
  expect(config._getUid()).toBe('');
  config._setUid(0);
  expect(config._getUid()).toBe('');
  config._setUid('7');
  expect(config._getUid()).toBe('7');
});
