import { PassThrough } from 'node:stream';
import { expect, test, vi } from 'vitest';
import { Pipe } from '../browser/pipe';
import { Emitter } from '../events';
import type { Page } from '../pages/page';
import { PageProcesses } from './processes';
import { Traces } from './traces';

const pageNamed = (name: string) =>
  Object.assign(new Emitter(), { targetId: name, session: name, url: () => name }) as unknown as Page;

test('a page that ends in the middle of its trace holds up no other', async () => {
  const [pipe, fromBrowser] = [new Pipe(), new PassThrough()];
  pipe.connect(new PassThrough(), fromBrowser);
  const send = vi.spyOn(pipe, 'send').mockResolvedValue({});
  const traced = (session: string) =>
    expect.poll(() => send.mock.lastCall).toEqual(['Tracing.end', undefined, session]);
  const tell = (method: string, params: object) => fromBrowser.write(`${JSON.stringify({ method, params })}\0`);
  const processes = new PageProcesses(pipe, new Traces(pipe));
  const pages = ['left', 'next'].map(pageNamed);
  const pids = Promise.all(pages.map((page) => processes.pidOf(page)));

  await traced('left');
  pages[0].emit('destroyed');
  await traced('next');
  tell('Tracing.dataCollected', { value: [{ args: { data: { frames: [{ frame: 'next', processId: 42 }] } } }] });
  tell('Tracing.tracingComplete', {});
  expect(await pids).toEqual([0, 42]);
});

test('a page that is still being made starts no trace', async () => {
  const pipe = new Pipe();
  const send = vi.spyOn(pipe, 'send').mockRejectedValue(new Error('no browser'));
  expect(await new PageProcesses(pipe, new Traces(pipe)).pidOf(pageNamed(''))).toBe(0);
  expect(send).not.toHaveBeenCalled();
});
