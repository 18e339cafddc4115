// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest';
import { createApp, nextTick } from 'vue';
import { scriptedPassport } from '@test/support/scriptedPassport';
import { $api } from '../api';
import { conf } from '../conf';
import { eventBus } from '../eventBus';
import { homeAppStore } from '../store';
import { $userInfo, fetchUserInfo, logoutSession, relogin, reloginForShortTime } from '.';
import LoginComponet from './LoginComponet.vue';
import { passportBase, showLogin } from './loginSdk';

vi.mock('../monitoring/tracking');

const passport = scriptedPassport();
const calls: unknown[][] = [];
const called = (name: string) => calls.filter(([one]) => one === name).map((call) => call.slice(1));
const record = { uid: 7, uname: '小满', avatar: '' };
const service = () => vi.spyOn($api, 'getUserInfo');

async function signIn(): Promise<void> {
  passport.answers.login = { errNo: 0, data: { ravozo: 'secret' } };
  await window.loginSDK!.login({});
  await vi.advanceTimersByTimeAsync(1000);
}

beforeEach(async () => {
  vi.spyOn(conf.KCefClient, 'invokeMethod').mockImplementation((...call) => void calls.push(call));
  service().mockResolvedValue(record);
  await logoutSession();
  calls.length = passport.requests.length = 0;
  const app = createApp(LoginComponet);
  app.mount(document.body);
  await vi.advanceTimersByTimeAsync(1000);
  return () => app.unmount();
});

it.each([
  ['https://www.velkina.test/home', 'https://passport.velkina.test'],
  ['http://www-test.korvani.test/home', 'http://passport-test.korvani.test'],
  ['https://www.notkorvani.test:8443/home', 'https://www.notkorvani.test:8443'],
])('finds the passport of %s', (address, base) => {
  expect(passportBase(new URL(address))).toBe(base);
});

it('tells the client of a login once the pupil is known, and only once', async () => {
  service().mockRejectedValueOnce(undefined).mockResolvedValueOnce({ errNo: 0 });
  await signIn();
  await vi.advanceTimersByTimeAsync(18_000);
  expect([homeAppStore.getters.isLogin, calls, localStorage.getItem('win_student_userInfo')]).toEqual([true, [], null]);
  await vi.advanceTimersByTimeAsync(20_000);
  expect(service()).toHaveBeenCalledTimes(3);
  await fetchUserInfo();
  expect(called('Login')).toEqual([
    [7, '7', ''],
    [7, '7', 'secret'],
  ]);
  expect(homeAppStore.getters.userInfo).toEqual({ uname: '小满', studentName: '', avatar: conf.AVATAR_DEFAULT });
});

it('stays signed in while the passport cannot be reached', async () => {
  await signIn();
  passport.answers.logout = () => new Response('', { status: 503 });
  expect(await logoutSession()).toBe(false);
  expect([homeAppStore.getters.uid, localStorage.getItem('is_login'), called('LogOut')]).toEqual([7, 'true', []]);
});

it('outlasts the refusal of a request from before the login', async () => {
  const askedAt = performance.now();
  await vi.advanceTimersByTimeAsync(1);
  await signIn();
  reloginForShortTime(askedAt);
  await vi.advanceTimersByTimeAsync(1000);
  expect(homeAppStore.getters.uid).toBe(7);
  reloginForShortTime(performance.now());
  await vi.advanceTimersByTimeAsync(1000);
  expect(homeAppStore.getters.uid).toBe('');
});

it("leaves nothing of the pupil after the relogin dialog, the client's copy and a late record included", async () => {
  await signIn();
  service().mockReturnValue(new Promise((done) => setTimeout(done, 500, record)));
  void fetchUserInfo();
  relogin();
  relogin();
  await nextTick();
  const cancel = [...document.querySelectorAll<HTMLElement>('button, a')].filter((one) => one.textContent === '取消');
  expect(cancel).toHaveLength(1);
  cancel[0].click();
  await vi.advanceTimersByTimeAsync(500);
  expect(document.body.textContent).not.toContain('别处登录');
  expect(homeAppStore.getters).toMatchObject({ uid: '', isLogin: false });
  expect([$userInfo.value, localStorage.getItem('win_student_userInfo')]).toEqual([{}, null]);
  expect(called('FeStorageLocalData').at(-1)![0]).toMatch(/deletefile.*win_student_userInfo/);
});

it('hears the login of an open overlay, though a service has signed the page out meanwhile', async () => {
  eventBus.$emit('showLogin');
  await logoutSession();
  await signIn();
  expect([showLogin.value, homeAppStore.getters.uid]).toEqual([false, 7]);
});
