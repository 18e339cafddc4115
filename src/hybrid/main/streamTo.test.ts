/*
 * Checks that reports reach a page as replies on the given channel, and that one sent after its
 * end, here 20, is dropped.
 */
import { expect, test, vi } from 'vitest';
import type { Sender } from '@/shell';
import { streamTo } from './streamTo';

test('a page hears of its download until it has gone', () => {
  const ends: (() => void)[] = [];
  const reply = vi.fn();
  const report = streamTo({ reply, onGone: (end: () => void) => ends.push(end) } as unknown as Sender, 'progress');
  report(10);
  for (const end of ends) end();
  report(20);
  expect(reply.mock.calls).toEqual([['progress', 10]]);
});
