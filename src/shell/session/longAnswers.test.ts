import { get } from 'node:http';
import { expect, test, vi } from 'vitest';
import { LongAnswers } from './longAnswers';

const slide = { status: 200, body: Buffer.alloc(100_000) };

async function collect(address: string): Promise<void> {
  const { port, hostname } = new URL(address);
  await new Promise((done) => get({ host: '127.0.0.1', port, headers: { host: hostname } }, done));
}

test.each([
  ['nobody collects it', true, () => {}, true],
  ['its page has gone', false, () => {}, false],
  ['its page no longer wants it', true, (long: LongAnswers) => long.giveUp('1'), false],
  [
    'the browser is busy with others',
    true,
    async (long: LongAnswers) => collect(await long.addressOf(slide, '2', () => true)),
    false,
  ],
  [
    'the browser is only slow',
    true,
    (_: LongAnswers, address: string, wait: () => void) => (wait(), collect(address)),
    false,
  ],
])('an answer has waited for a second: %s', async (_, isAwaited, then, isCutOff) => {
  const long = new LongAnswers();
  vi.useFakeTimers({ toFake: ['setTimeout', 'performance'] });
  expect(long.forPipe(slide, false)).toBeUndefined();
  const address = await long.addressOf(slide, '1', () => isAwaited);
  const wait = (): void => void vi.advanceTimersByTime(1100);
  await then(long, address, wait);
  wait();
  expect(long.forPipe(slide, false)).toBe(isCutOff ? slide : undefined);
  vi.useRealTimers();
});
