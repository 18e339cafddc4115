import { PassThrough } from 'node:stream';
import { expect, test, vi } from 'vitest';
import { Pipe } from './browser/pipe';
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
