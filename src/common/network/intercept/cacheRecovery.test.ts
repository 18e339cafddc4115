/*
 * Tests how CacheRecovery treats failed requests, with a host whose session, dialogs and quit are
 * mocks. The error box stays open until a test answers it, which shows what waits for the pupil.
 */
import { expect, it, vi } from 'vitest';
import { host, type ResourceType } from '@/shell';
import { CacheRecovery } from './cacheRecovery';

function pupil() {
  let answer = (): void => {};
  // Each call puts its own resolver into `answer`. The returned wrapper looks that variable up
  // late, so it closes the box that is open by then.
  const error = vi.fn(() => new Promise<void>((done) => (answer = done)));
  const quit = vi.fn();
  // The other clearings and the box must not depend on this one.
  const clearCache = vi.fn(() => Promise.reject(new Error('no page')));
  Object.assign(host, { session: { clearCache }, dialogs: { error }, app: { ...host.app, quit } });
  return { error, quit, clearCache, answer: () => answer() };
}

const failure = (error: string, type: ResourceType) => ({
  id: '1',
  url: '',
  referrer: '',
  fromCache: false,
  error,
  type,
});

it('clears a cache that cannot be read once, and asks the pupil to start again', async () => {
  const { error, quit, clearCache, answer } = pupil();
  const recovery = new CacheRecovery();
  // The first call sets `isError` before it awaits anything, so the second returns at once.
  const handled = [
    recovery.handle(failure('net::ERR_CACHE_READ_FAILURE', 'script')),
    recovery.handle(failure('net::ERR_CACHE_WRITE_FAILURE', 'mainFrame')),
  ];
  await expect.poll(() => error).toHaveBeenCalledWith('提示', '数据异常，请重新启动软件哦');
  expect(quit).not.toHaveBeenCalled();
  answer();
  await Promise.all(handled);
  expect([clearCache, error, quit].map(({ mock }) => mock.calls.length)).toEqual([1, 1, 1]);
});

// In turn: the error names neither READ nor WRITE, an image is not a needed type, and the error
// has no CACHE in it.
it.each<[string, ResourceType]>([
  ['net::ERR_CACHE_MISS', 'mainFrame'],
  ['net::ERR_CACHE_READ_FAILURE', 'image'],
  ['net::ERR_CONNECTION_RESET', 'script'],
])('lets the client go on after %s of a %s', async (error, type) => {
  const { clearCache, quit } = pupil();
  await new CacheRecovery().handle(failure(error, type));
  expect([clearCache, quit].map(({ mock }) => mock.calls.length)).toEqual([0, 0]);
});
