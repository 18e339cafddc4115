import { PassThrough } from 'node:stream';
import { expect, onTestFinished, test, vi } from 'vitest';
import { BrowserGone, Pipe } from './browser/pipe';
import type { Page } from './pages/page';
import { Targets } from './targets';

test("the addresses of a page's frames go with the page, and a late notice brings none back", async () => {
  const [pipe, fromBrowser] = [new Pipe(), new PassThrough()];
  pipe.connect(new PassThrough(), fromBrowser);
  // Here each session has the name of its target.
  vi.spyOn(pipe, 'send').mockImplementation((...[, params]) =>
    Promise.resolve({ sessionId: (params as { targetId?: string } | undefined)?.targetId } as never),
  );
  const targets = new Targets(pipe);
  const open = async (targetId: string) => {
    const page = { targetId, navigated() {} } as unknown as Page;
    await targets.attach(page, targetId);
    return page;
  };
  const navigate = (sessionId: string, id: string) => {
    const params = { frame: { id, url: `https://${id}.test/` } };
    fromBrowser.write(`${JSON.stringify({ method: 'Page.frameNavigated', sessionId, params })}\0`);
    return new Promise(setImmediate);
  };
  const urls = () => ['room', 'inner', 'home'].map((frame) => targets.documents.urlOf(frame));

  const [room] = await Promise.all([open('room'), open('home')]);
  await Promise.all([navigate('room', 'room'), navigate('room', 'inner'), navigate('home', 'home')]);
  expect(urls()).toEqual(['https://room.test/', 'https://inner.test/', 'https://home.test/']);
  targets.drop(room);
  await navigate('room', 'inner');
  expect(urls()).toEqual(['', '', 'https://home.test/']);
});

test('a document that the browser reports only after the next one neither hides that one nor takes its place', async () => {
  const [pipe, fromBrowser] = [new Pipe(), new PassThrough()];
  pipe.connect(new PassThrough(), fromBrowser);
  vi.spyOn(pipe, 'send').mockResolvedValue({ sessionId: 'around' });
  const targets = new Targets(pipe);
  await targets.attach({ targetId: 'page', hosts: [], serviceHosts: [] } as unknown as Page, 'page');
  const tell = (sessionId: string, method: string, params: object = {}): void =>
    void fromBrowser.write(`${JSON.stringify({ method, sessionId, params })}\0`);
  // The frame moves from the process of the page around it to one of its own.
  const attach = () =>
    tell('around', 'Target.attachedToTarget', { sessionId: 'own', targetInfo: { type: 'iframe', targetId: 'frame' } });
  const navigate = (session: string) =>
    tell(session, 'Page.frameNavigated', { frame: { id: 'frame', loaderId: session, url: 'https://a.test/' } });
  const begin = (session: string) =>
    tell(session, 'Runtime.executionContextCreated', {
      context: { id: 1, origin: 'https://a.test', auxData: { isDefault: true, frameId: 'frame' } },
    });
  const end = (session: string) => tell(session, 'Runtime.executionContextDestroyed', { executionContextId: 1 });
  const present = async () => {
    await new Promise(setImmediate);
    return targets.documents.ofFrame('frame')?.session;
  };

  attach();
  navigate('own');
  begin('own');
  begin('around');
  end('around');
  expect(await present()).toBe('own');
  begin('around');
  end('own');
  end('around');
  expect(await present()).toBeUndefined();

  // Here only the end of the old document comes late.
  navigate('around');
  begin('around');
  navigate('own');
  begin('own');
  end('own');
  expect(await present()).toBeUndefined();
});

test('a page whose process hangs at its start fails after a minute, so that it can get another frame', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const [pipe, toBrowser] = [new Pipe(), new PassThrough()];
  pipe.connect(toBrowser, new PassThrough());
  const send = pipe.send.bind(pipe);
  // The browser attaches the session, but the process answers nothing.
  vi.spyOn(pipe, 'send').mockImplementation((method, ...rest) =>
    method === 'Target.attachToTarget' ? Promise.resolve({ sessionId: 'session' } as never) : send(method, ...rest),
  );
  const attached = new Targets(pipe).attach({ hosts: [], serviceHosts: [] } as unknown as Page, 'target');
  const outcome = vi.fn();
  attached.then(outcome, outcome);
  await vi.advanceTimersByTimeAsync(50_000);
  expect(outcome).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(outcome).toHaveBeenCalledWith(expect.any(BrowserGone));
});
