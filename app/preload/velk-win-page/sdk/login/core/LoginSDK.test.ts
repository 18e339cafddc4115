// @vitest-environment jsdom
// @vitest-environment-options { "url": "https://www.korvani.test/page?redirect=https%3A%2F%2Fa.test%2F%3Ffr%3Dposter" }
import { expect, it, vi } from 'vitest';
import { scriptedPassport } from '@test/support/scriptedPassport';
import { AlphabetCodec } from './AlphabetCodec';
import { LoginSDK } from './LoginSDK';
import { page } from './transport';
import { detectPlat, getUA } from './utils';

const passport = scriptedPassport();
const failure = (errNo: number) => ({ type: 'error', errNo, errstr: '网络异常' });
const onAgent = (agent: string) => vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue(agent);

it.each([
  ['', 'node', 'others'],
  ['Android 14', 'wap', 'android'],
  ['Mozilla (iPhone; like Mac)', 'wap', 'iphone'],
  ['Mozilla (iPad; iPhone OS)', 'pc', 'ipad'],
  ['Mozilla (Windows NT)', 'pc', 'windows'],
  ['Windows', 'pc', 'others'],
])('knows "%s" for %s and %s', (agent, plat, device) => {
  onAgent(agent);
  expect([detectPlat(), getUA()]).toEqual([plat, device]);
});

it('encodes in any alphabet of 65 symbols', () => {
  for (const text of ['a', 'ab', '小满 1']) {
    expect(new AlphabetCodec('too short').encode(text)).toBe(Buffer.from(text).toString('base64'));
    expect(new AlphabetCodec('krv').decode(new AlphabetCodec('krv').encode(text))).toBe(text);
  }
});

it('sends the common parameters in their order, and lets nothing typed add a field', async () => {
  const sdk = new LoginSDK({ fr: 'a&os=x', os: 'macos', cType: 'app', https: false, own: { a: 1, b: 0 } });
  await sdk.sendMessage({ phone: '１３８００００１２３４', randToken: '１&a=' });
  const [{ url, fields }] = passport.requests;
  expect(url).toBe('https://passport.korvani.test/session/pc/sendtoken?ajax');
  expect(Object.entries(fields)).toEqual(
    Object.entries({
      ...{ os: 'pcweb', appId: 'korvatask', channel: '', plat: 'pc', https: '', cType: 'pc', vc: '1.2.21' },
      ...{ own: 'a=1&b=', source: 'a&os=x', fr: 'others' },
      ...{ phone: new AlphabetCodec('krv').encode('13800001234'), randToken: '1&a=', _t_: `${Date.now()}` },
    }),
  );
  expect(new LoginSDK({ os: 'stuwin' }).params).toMatchObject({ os: 'stuwin', source: 'poster' });
});

it.each([
  ['no answer', () => Promise.reject(new TypeError()), -1],
  ['an error status', () => new Response('{}', { status: 502 }), 502],
  ['no JSON', () => new Response('<p>'), 200],
  ['no data', () => Response.json({ errNo: 0 }), -1],
])('fails, and tells the event, on %s', async (_, answer, errNo) => {
  passport.answers.login = answer;
  const heard = vi.fn();
  await expect(new LoginSDK().on('login', heard).login({})).rejects.toEqual(failure(errNo));
  expect(heard).toHaveBeenCalledExactlyOnceWith(failure(errNo), { _t_: Date.now() });
});

it('refuses a repeat within a second, of any instance', async () => {
  await new LoginSDK().logout({});
  vi.advanceTimersByTime(999);
  await expect(new LoginSDK().logout({})).rejects.toEqual(failure(-1));
  vi.advanceTimersByTime(1);
  await new LoginSDK().logout({});
  expect(passport.requests).toHaveLength(2);
});

it('reports a login after the sign-on, which takes three seconds at most and runs only school scripts', async () => {
  const list = ['https://www.velkina.test/sso?t=1', 'http://www.velkina.test/sso', 'https://notvelkina.test/sso'];
  // Some services write numbers as text, and lists as records.
  passport.answers.tokenlogin = { errNo: '0', data: {} };
  passport.answers.ssodomains = { errNo: '0', data: { list: { ...list } } };
  const heard: string[] = [];
  const sdk = new LoginSDK();
  for (const name of ['currentLogin', 'login'] as const) sdk.on(name, () => heard.push(name));
  void sdk.mlogin({});
  await vi.advanceTimersByTimeAsync(2999);
  expect([...document.scripts].map(({ src }) => src)).toEqual([
    expect.stringMatching(/^https:\/\/www.velkina.test\/sso\?t=1&samesite=1&callback=callback\d+$/),
  ]);
  expect(heard).toEqual(['currentLogin']);
  await vi.advanceTimersByTimeAsync(1);
  expect([heard, document.scripts.length]).toEqual([['currentLogin', 'login'], 0]);

  passport.answers.login = { errNo: 7, errstr: '不对', data: null };
  await expect(sdk.login({})).resolves.toMatchObject({ type: 'success', errNo: 7, errstr: '不对' });
  expect(passport.sent('ssodomains')).toHaveLength(1);
});

it.each([
  ['https%3A%2F%2Fwww.korvani.test%2Fnext', ['https://www.korvani.test/next']],
  [
    'http://www.velkina.test/next',
    ['https://www.velkina.test/session/pc/ssoticket?ticket=t%2B&redirect=https%3A%2F%2Fwww.velkina.test%2Fnext'],
  ],
  ['https://www.elsewhere.test/', []],
  ['javascript:alert(1)', []],
])('after a login, takes the redirect %s to %j', async (redirect, addresses) => {
  onAgent('Chrome Safari');
  const go = vi.spyOn(page, 'go').mockReturnValue();
  passport.answers.apilogin = { errNo: 0, data: { isLogin: true, ticket: 't+' } };
  await new LoginSDK({ redirect }).checkLogin({});
  expect(go.mock.calls.flat()).toEqual(addresses);
});

it.each([
  ['https://api.korvani.test/check?src=', 'https://api.korvani.test/check?src='],
  ['https://www.elsewhere.test/?src=', 'https://www.korvani.test/session/codecheck?odpName=session&src='],
])('goes to the code check, when it is sent to %s', async (url, address) => {
  const go = vi.spyOn(page, 'go').mockReturnValue();
  passport.answers.regist = { errNo: 9999, errstr: '请验证', data: { url } };
  await expect(new LoginSDK().register({})).resolves.toMatchObject({ errNo: 9999, errstr: '' });
  expect(go).toHaveBeenCalledExactlyOnceWith(address + encodeURIComponent(location.href));
});
