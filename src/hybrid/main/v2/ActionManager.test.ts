import { expect, test, vi } from 'vitest';
import { serviceHosts } from '@/apis';
import { runtimeConfig } from '@/config/runtimeConfig';
import { memoryData } from '@/data/memoryData';
import type { HostMessages, Sender } from '@/shell';
import { requestsV2 } from '../../sharedIPC/v2/requests';
import { ActionRegistry } from './ActionManager';

vi.spyOn(console, 'log').mockImplementation(() => {});

type Handler = Parameters<HostMessages['handle']>[1];

const handlers = new Map<string, Handler>();
const messages = {
  handle: (channel: string, handler: Handler) => void handlers.set(channel, handler),
  on: () => {},
} as unknown as HostMessages;
const actions = new ActionRegistry(messages);
actions.init();

const school = new URL(runtimeConfig.appHost).origin;
const load = vi.fn();
const ask = async (channel: string, argument?: unknown, origin = school, mayCall = true) =>
  handlers.get(channel)!(
    { mayCall, frame: { url: `${origin}/`, origin }, page: { load } } as unknown as Sender,
    argument,
  );

test('before the first room some requests tell the failure, and others fail', async () => {
  const ids = { bwId: 1, bvId: 2 };
  const failure = { errNo: 1, errMsg: new Error('no room is open') };
  expect(await ask('EV2Mini', ids)).toEqual({ funcName: 'EV2Mini', arg: ids, ...failure });
  await expect(ask('EV2IsMax', ids)).rejects.toThrow('no room is open');
});

test('before the first room, a page is followed by the next one in its own place', async () => {
  await ask('EV2RegEnterRoomFlowConfig', ['init', 'next']);
  await ask('EV2RegEnterRoomPageConfig', { next: `${school}/next` });
  await ask('EV2PageSwitch', { from: 'init' });
  expect(load).toHaveBeenCalledExactlyOnceWith(`${school}/next`);
});

test('a view without a name is refused, and no refusal passes for a file or a text', async () => {
  expect(await ask('EV2CreateBrowserView', { url: school })).toMatchObject({ errNo: 1, errMsg: 'wrong arguments' });
  await expect(ask('EV2GetFeedbackData')).rejects.toThrow('wrong arguments');
  expect(await ask('TriggerPCEvent')).toMatchObject({ errNo: 1, data: '' });
});

test('pages of strangers and wrong arguments are refused, and nothing is done', async () => {
  const request = { key: 'colour', value: 'red' };
  const refusal = { funcName: 'PCSetMemoryData', arg: {}, errNo: 1 };
  // The second keeps what pupils upload, and a stranger has brought the last page.
  const strangers: [origin: string, mayCall: boolean][] = [
    ['https://elsewhere.test', true],
    [`https://${serviceHosts.upload}`, true],
    [school, false],
  ];
  for (const stranger of strangers)
    expect(await ask('PCSetMemoryData', request, ...stranger)).toEqual({ ...refusal, errMsg: 'refused' });
  expect(await ask('PCSetMemoryData', 'colour')).toEqual({ ...refusal, errMsg: 'wrong arguments' });
  expect(memoryData.get('colour')).toBe(undefined);
  expect(await ask('PCSetMemoryData', request)).toMatchObject({ errNo: 0, arg: {}, data: 0 });
  expect(memoryData.get('colour')).toBe('red');
});

test('no request is answered for a stranger', async () => {
  for (const name of Object.keys(requestsV2)) {
    expect(await ask(name, {}, 'https://elsewhere.test')).toMatchObject({
      funcName: name,
      errNo: 1,
      errMsg: 'refused',
    });
  }
});

test('a channel is registered once', () => {
  const [first] = handlers.keys();
  expect(() => actions.init()).toThrow(`ipc channel 已注册，channelName:${first}`);
  expect(handlers.has('EV2SCS')).toBe(false);
});
