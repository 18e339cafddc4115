import { beforeEach, expect, it, vi } from 'vitest';
import { AppState } from './appState';

let state: AppState;
beforeEach(() => {
  state = new AppState();
  state._bootstrap();
});

it('merges a group, or puts a new one in its place', () => {
  const before = state._getState();
  state._setRoomState({ lessonId: 1 });
  state._setRoomState({ roomType: 12 });
  expect(state._getRoomState()).toEqual({ lectureInfo: {}, lessonId: 1, roomType: 12 });
  expect(before.roomInfo).toEqual({ lectureInfo: {} });
  expect(state._getUserState()).toBe(before.userInfo);
  state._setRoomState({}, true);
  expect(state._getRoomState()).toEqual({});
});

it('has no metric group before the first one is set', () => {
  expect(Object.keys(state._getState())).toEqual(['homeInfo', 'userInfo', 'clientState', 'roomInfo', 'upgradeState']);
  state._setMetricState({ a: 1 });
  expect(state._getMetricState()).toEqual({ a: 1 });
});

it('hands out snapshots that nobody can change, and leaves the callers their records', () => {
  const options = { isAI: true, lcsConfig: { connSign: 'a' }, list: [{ id: 1 }] };
  state._setRoomState(options);
  options.lcsConfig.connSign = 'b';
  options.list[0].id = 2;
  expect(state._getRoomState()).toMatchObject({ lcsConfig: { connSign: 'a' }, list: [{ id: 1 }] });
  const room = state._getRoomState() as unknown as typeof options;
  expect(() => (room.lcsConfig.connSign = 'c')).toThrow(TypeError);
  expect(() => ((state._getUserState().setting as Record<string, unknown>).x = 1)).toThrow(TypeError);
});

it('announces a change without the login cookie', async () => {
  vi.resetModules();
  const print = vi.spyOn(console, 'log').mockImplementation(() => undefined);
  const { appState } = await import('./appState');
  appState._bootstrap();
  appState._setUserState({ uid: 7, cookie: 'RAVOZO=secret', tel: '13812345678' });
  expect(print).toHaveBeenCalledWith(
    '========stateChange=========',
    expect.objectContaining({ uid: 7, cookie: '***' }),
  );
  expect(JSON.stringify(print.mock.calls)).not.toMatch(/secret|138/);
  print.mockRestore();
});
