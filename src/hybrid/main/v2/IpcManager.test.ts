import { expect, test, vi } from 'vitest';
import type { HostMessages, Sender } from '@/shell';
import { IpcManager } from './IpcManager';

vi.spyOn(console, 'log').mockImplementation(() => {});

test('a page that may not send events hears so at once if it waits for an answer', () => {
  let send: Parameters<HostMessages['on']>[1];
  new IpcManager({
    on: (_channel: string, listener: typeof send) => void (send = listener),
  } as unknown as HostMessages);
  const reply = vi.fn();
  const sender = { mayCall: false, frame: { origin: 'https://www.korvani.test' }, reply } as unknown as Sender;
  for (const _callback of [undefined, { channel: 'answer' }])
    send!(sender, { eventName: 'turn', data: 1, options: { _callback } });
  expect(reply.mock.calls).toEqual([['answer', { errNo: 1, errMsg: 'refused' }]]);
});
