import { expect, it, onTestFinished, vi } from 'vitest';
import { Pipe } from '../browser/pipe';
import { Displays } from '../system/displays';
import type { ShellDocument } from './shellDocument';
import { ShellDocuments } from './shellDocuments';

vi.mock('node:timers/promises', () => ({
  setTimeout: (ms: number, value: unknown) => new Promise((done) => setTimeout(done, ms, value)),
}));

const frames = { prepare: () => ({ name: '', blank: '', made: Promise.resolve('') }), lead: () => {} };

it('keeps a window open while a frame in it is being made, since closing it would crash the browser', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const close = vi.fn();
  const call = () => new Promise((made) => setTimeout(made, 60_000));
  const documents = new ShellDocuments(new Pipe(), frames, async () => '', new Displays(), vi.fn(), vi.fn());
  void documents.giveBack({ call, close, isUnwanted: true } as unknown as ShellDocument, async () => {});
  await vi.advanceTimersByTimeAsync(59_000);
  expect(close).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1000);
  expect(close).toHaveBeenCalledOnce();
});

it('opens no window once the client is ending, not even one that was kept', async () => {
  const documents = new ShellDocuments(
    new Pipe(),
    frames,
    () => new Promise(() => {}),
    new Displays(),
    vi.fn(),
    vi.fn(),
  );
  const kept = { call: async () => undefined, window: {}, session: '' } as unknown as ShellDocument;
  await documents.giveBack(kept, async () => {});
  const placed = vi.fn();
  void documents.open(placed);
  await new Promise((done) => setTimeout(done));
  expect(placed).not.toHaveBeenCalled();
});
