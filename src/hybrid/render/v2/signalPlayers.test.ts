import { beforeAll, expect, test, vi } from 'vitest';
import { AiSignalPlayer, BvSignalManager, BvSignalPlayer } from './signalPlayers';

beforeAll(() => {
  for (const level of ['log', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {});
});

function makeBus() {
  const listeners = new Map<string, (data: unknown, extInfo: object) => void>();
  const sent: string[] = [];
  return {
    sent,
    emit: (event: string, ..._rest: unknown[]) => void sent.push(event),
    on: (event: string, listener: (data: unknown, extInfo: object) => void) => void listeners.set(event, listener),
    answer: (event: string, data: unknown) => listeners.get(event)!(data, {}),
  };
}

test('a number is registered once for all its callbacks, and anew after they have gone', () => {
  const bus = makeBus();
  const manager = new BvSignalManager(bus, { containerType: 'browserView', containerID: 3 });
  const calls: string[] = [];
  const deliver = (data: string) => bus.answer('signalCallEvent', { cbKey: 5, data });
  const first = manager.signRegister(5, (data: string) => calls.push(`first ${JSON.parse(data)}`));
  manager.signRegister(5, (data: string) => calls.push(`second ${data}`));
  deliver('1');
  deliver('the first one fails');
  manager.signUnregister(5, first);
  deliver('2');
  manager.signRegister(5, first);
  deliver('3');
  expect(calls).toEqual(['first 1', 'second 1', 'first 3']);
  expect(bus.sent).toEqual(['registerEvent', 'unregisterEvent', 'registerEvent']);
});

test('one answer serves all who wait for a list', async () => {
  const bus = makeBus();
  const [player, ai] = [new BvSignalPlayer(bus), new AiSignalPlayer(bus)];
  const asked = [player.getAllSignals(), player.getAllSignals(), ai.getAllSignals(), ai.getAllSignals()];
  bus.answer('SignalPlayerReturnData', [1]);
  bus.answer('AISignalPlayerReturnData', { type: 'AISignalPlayerGetRoomContainer', data: [0] });
  bus.answer('AISignalPlayerReturnData', { type: 'AISignalPlayerGetSignalList', data: [2] });
  expect(await Promise.all(asked)).toEqual([[1], [1], [2], [2]]);
  expect(await ai.getMenuList()).toEqual([]);
  const lost = [player.getAllSignals(), ai.getAllSignals()];
  for (const event of ['SignalPlayerReturnData', 'AISignalPlayerReturnData']) bus.answer(event, new Error('too large'));
  for (const answer of lost) await expect(answer).rejects.toThrow('too large');
});

test('of three actions at once the second is refused, and the others get their own answers in whatever order', async () => {
  const bus = makeBus();
  const ai = new AiSignalPlayer(bus);
  const play = () => ai.playAction({ action: 'send', data: { interactId: 1 } })!;
  const answer = (key: number | undefined, data: object, type = 'AISignalPlayerPlayAction') =>
    bus.answer('AISignalPlayerReturnData', { type, data, key });
  expect(ai.playAction({ action: 'send' })).toBeUndefined();

  const errors: unknown[] = [];
  ai.onContainerError((error) => errors.push(error));
  const actions = [play(), play(), play()];
  answer(undefined, { task: 'UPDATE' }, 'AISignalPlayerContainerErrorCb');
  answer(2, { status: 1, errmsg: 'no' });
  answer(1, { data: {} });
  expect(await Promise.all(actions)).toEqual([
    { status: 0, data: {} },
    { status: 1, errmsg: '当前有尚未处理的action', data: {} },
    { status: 1, errmsg: 'no' },
  ]);
  expect([errors, bus.sent.length]).toEqual([[{ task: 'UPDATE' }], 2]);
});
