// @vitest-environment jsdom
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import { afterAll, beforeEach, expect, test, vi } from 'vitest';

const { $toast } = vi.hoisted(() => ({ $toast: vi.fn() }));
vi.mock('../widgets/toast', () => ({ $toast }));

let answer: [status: number, body: unknown];
const asked: { url?: string; type?: string; body: string }[] = [];
const server = createServer((request, response) => {
  void text(request).then((body) => {
    asked.push({ url: request.url, type: request.headers['content-type'], body });
    if (!answer[0]) return request.socket.destroy();
    response.writeHead(answer[0]).end(typeof answer[1] === 'string' ? answer[1] : JSON.stringify(answer[1]));
  });
}).listen(0, '127.0.0.1');
await once(server, 'listening');
afterAll(() => void server.close());

history.replaceState(null, '', '/home?os=macos&versionCode=500&__tips__=1&__tipsno__=');
localStorage.setItem('versionName', '4.2.0');
const { $api, http } = await import('.');
const { homeAppStore } = await import('../store');
const { eventBus } = await import('../eventBus');
const loginExpired = vi.fn();
eventBus.$on('loginExpired', loginExpired);
Object.assign(http.defaults, { adapter: 'fetch' });
http.interceptors.request.use((request) => ({
  ...request,
  baseURL: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
}));

beforeEach(() => {
  answer = [200, { errNo: 0, data: { ok: 1 } }];
  asked.length = 0;
  vi.clearAllMocks();
});

test('the common parameters are those of the page’s load, and the caller’s win', async () => {
  homeAppStore.commit('setOsType', 'macos');
  homeAppStore.dispatch('setAppInfo', { appId: 'rovoduzuz' });
  localStorage.setItem('versionName', '5.0.0');
  await $api.hasLiveLesson({ isToast: false, none: undefined });
  await $api.feedback({ os: 'win', vc: null, text: 'a&b=c +', about: { ids: 7 } });
  expect(asked[0].url).toBe(
    '/study/learn/lmhaslivelesson?os=stuwin&deviceType=pc&appId=velkinora&vc=500&vcname=4.2.0&__tips__=1&isToast=false',
  );
  expect(asked[1]).toMatchObject({
    url: '/frontcourse/pc/student/problemfeedback',
    type: 'application/x-www-form-urlencoded',
  });
  expect(Object.fromEntries(new URLSearchParams(asked[1].body))).toEqual({
    ...{ os: 'win', deviceType: 'pc', appId: 'velkinora', vcname: '4.2.0', __tips__: '1' },
    ...{ text: 'a&b=c +', 'about[ids]': '7' },
  });
});

test.each([
  [{ a: 1 }, { a: 1 }],
  [null, { errNo: 0, data: null }],
  [0, { errNo: 0, data: 0 }],
])('the data %j resolves as %j', async (data, result) => {
  answer = [200, { errNo: 0, data }];
  expect(await $api.getpage()).toEqual(result);
});

test.each<[number, unknown, unknown, string]>([
  [200, { errNo: 7, errstr: '太快了' }, { errNo: 7, errstr: '太快了' }, '太快了'],
  [200, '{"errNo":0,', '{"errNo":0,', '出问题了~请检查响应信息'],
  [200, 'null', null, '出问题了~请检查响应信息'],
  [202, { errNo: 0 }, { errNo: 0 }, '网络不好，请重试（状态码：202）'],
  [503, { errNo: 3 }, expect.objectContaining({ status: 503 }), '服务不可用'],
  [418, '', expect.objectContaining({ status: 418 }), '连接错误!418'],
  [0, '', undefined, '连接到服务器失败'],
])('status %i with %j rejects, with a toast only on request', async (status, body, reason, msg) => {
  answer = [status, body];
  await expect($api.getpage()).rejects.toEqual(reason);
  expect($toast).not.toHaveBeenCalled();
  await expect($api.getpage({}, { errorToast: true })).rejects.toEqual(reason);
  expect($toast.mock.calls).toEqual([[{ msg }]]);
  expect(loginExpired).not.toHaveBeenCalled();
});

test.each([3, 99])('errNo %i signs the pupil out without a word', async (errNo) => {
  answer = [200, { errNo }];
  await expect($api.getUserInfo({}, { errorToast: true })).rejects.toEqual({ errNo });
  expect(loginExpired).toHaveBeenCalledOnce();
  expect($toast).not.toHaveBeenCalled();
});

test.each([
  [{}, ['rejected', 'fulfilled', 'fulfilled']],
  [{ includeParams: false }, ['rejected', 'rejected', 'fulfilled']],
])('with %j a request cancels its earlier equals', async (cancelConfig, ends) => {
  const calls = [1, 2, 1].map((page) => $api.videolist({ page }, { cancelConfig, errorToast: true }));
  expect((await Promise.allSettled(calls)).map(({ status }) => status)).toEqual(ends);
  expect($toast).not.toHaveBeenCalled();
});
