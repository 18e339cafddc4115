// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { ClassWindow } from '@test/support/classWindow';

test('hooks run in their order before the call; one that throws ends it, and a missing method is only logged', async () => {
  const window = new ClassWindow();
  const { _kcef, addBeforeHook } = await window.page('/', () => import('./kcef'));
  const ran: unknown[] = [];
  window.invokeMethod.exitClassRoom.mockImplementation(async () => (ran.push('call'), 'answer'));
  const [removeA] = ['A', 'B', 'C'].map((name) => addBeforeHook('exitClassRoom', () => ran.push(name), name === 'B'));
  _kcef.invokeMethod('exitClassRoom', undefined, (result) => ran.push(result));
  await window.pass();
  removeA();
  addBeforeHook('exitClassRoom', () => expect.fail('hook'));
  expect(() => _kcef.invokeMethod('exitClassRoom')).toThrow('hook');
  _kcef.invokeMethod('unknown', undefined, () => ran.push('never'));
  await window.pass();
  expect(ran).toEqual(['B', 'A', 'C', 'call', 'answer', 'B', 'C']);
  expect(window.lines.at(-1)).toContain('TypeError');
});

test('no token, phone number or picture reaches the console, and lines below the level stay out', async () => {
  const window = new ClassWindow();
  const { installLogger, logDebug, logInfo } = await window.page('/', () => import('./log'));
  installLogger({ repository: 'mix', modules: ['pages'], level: 2, timeShow: false });
  logDebug('pages', 'quiet');
  logInfo('pages', 'told', { uid: 7, tel: '13800138000', conf: { token: 'abcdef' }, base64: '/9j/'.repeat(250) });
  expect(window.lines).toEqual([
    '[mix][pages][info] told {"uid":7,"tel":"***","conf":{"token":"***"},"base64":"<1000 characters>"}',
  ]);
});

test('the name of the application is asked once and its system each time; a silent client counts as Windows', async () => {
  const getAppInfo = vi.fn(async (): Promise<object> => ({ data: { appName: 'Tamsel', os: 'mac_stu' } }));
  const { appInfoKernel: info } = await new ClassWindow().page('/', () => import('./appInfo'), {
    system: { getAppInfo },
  });
  expect([await info.isTamsel(), await info.getAppName(), await info.isWinOS()]).toEqual([true, 'Tamsel', false]);
  expect(getAppInfo).toHaveBeenCalledTimes(2);
  getAppInfo.mockResolvedValue({ errMsg: 'unreadable' });
  expect([await info.isWinOS(), await info.getAppId()]).toEqual([true, 'winorvo']);
});

test('pages dispatch the mirrored actions that they subscribe to, the sender too', async () => {
  const window = new ClassWindow();
  const load = async () => ({ ...(await import('./sync')), ...(await import('./store/classroomStore')) });
  const [sender, other] = [await window.page('/a', load), await window.page('/b', load)];
  sender.subscribeStoreSync('setEnergyData');
  other.subscribeStoreSync(['SET_CHAT_BOX_CONF'], 'hotChat');
  sender.syncStoreAction('setEnergyData', { score: 3 });
  sender.syncStoreAction('SET_CHAT_BOX_CONF', { show: true });
  window.emit('listenToVuexChange');
  await window.pass();
  const states = [sender, other].map(({ classroomStore: { state } }) => [
    state.energyData,
    state.hotChat.CHAT_BOX_CONF,
  ]);
  expect(states).toEqual([
    [{ score: 3 }, { show: false }],
    [{}, { show: true }],
  ]);

  const heard = vi.fn();
  const [stop] = [other, other, sender].map(({ classroomBus }) => classroomBus.$on('SetCocoStatus', heard));
  stop();
  sender.classroomBus.$emit('SetCocoStatus', 0);
  sender.classroomBus.$emit('LOADING', 1);
  await window.pass();
  expect(heard.mock.calls).toEqual([[0], [0]]);
});

test('a secret in the page storage stays out of the log', async () => {
  const window = new ClassWindow();
  const { CommonDataStorage } = await window.page('/', () => import('./commonData/storage'));
  CommonDataStorage.setItem('userToken', 'abcdef');
  expect(CommonDataStorage.getItem('userToken')).toBe('abcdef');
  expect(window.lines).toEqual(['[localStorage]写入{userToken}：***', '[localStorage]获取{userToken}:***']);
});
