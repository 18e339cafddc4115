import { expect, it, vi } from 'vitest';
import { BrowserGone, type Pipe } from '../browser/pipe';
import { Displays } from './displays';

it('does not take a window that closes while it is asked for an answer', async () => {
  const displays = new Displays();
  const known = vi.fn();
  void displays.known.then(known);
  const send = vi.fn().mockRejectedValueOnce(new BrowserGone()).mockRejectedValueOnce(new Error('unknown command'));
  const read = (): Promise<void> => displays.read({ send } as unknown as Pipe, '');
  await expect(read()).rejects.toThrow(BrowserGone);
  expect(known).not.toHaveBeenCalled();
  await expect(read()).rejects.toThrow('unknown command');
  expect(known).toHaveBeenCalled();
});
