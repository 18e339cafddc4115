import { beforeEach, expect, test, vi } from 'vitest';
import type { KCefClientEmitOn } from './emitOnFront';
import { lectureDownloadManagerOf } from './LectureDownloadManager';

interface Request {
  event: string;
  data: Record<string, unknown>;
}

let asked: Request[];
let answer: (subEvent: string, data: object) => void;
const bus = {
  emit: (_name: string, request: Request) => void asked.push(request),
  on: (_name: string, callback: (answer: unknown) => void) => {
    answer = (subEvent, data) => callback({ event: 'return_call', data: { subEvent, data } });
  },
} as unknown as KCefClientEmitOn;

const makeManager = () => new (lectureDownloadManagerOf(bus))();
let manager: ReturnType<typeof makeManager>;
beforeEach(() => {
  vi.spyOn(console, 'log').mockReturnValue();
  asked = [];
  manager = makeManager();
});

test('reports reach the callback of their lesson, and a stop its own', async () => {
  const [first, second, stopped] = [vi.fn(), vi.fn(), vi.fn()];
  first.mockRejectedValueOnce(new Error('a fault of the page'));
  const error = vi.spyOn(console, 'error').mockReturnValue();
  await manager.startDownload({ id: 1 }, first);
  await manager.startDownload({ id: 2 }, second);
  await manager.stopDownload('1', stopped);
  expect(asked.map(({ event }) => event)).toEqual(['startDownload', 'startDownload', 'stopDownload']);

  answer('progressCallback', { id: 1 });
  answer('doneCallback', { id: 1 });
  answer('stopCallback', { id: 1, code: 200 });
  answer('progressCallback', { id: 3 });
  await vi.waitFor(() => expect(error).toHaveBeenCalledWith('download response error', expect.any(Error)));
  expect(first).toHaveBeenCalledTimes(2);
  expect(second).not.toHaveBeenCalled();
  expect(stopped.mock.calls).toEqual([[{ id: 1, code: 200 }]]);
});

test('requests for notes made at once keep apart', async () => {
  vi.useFakeTimers();
  const callbacks = [vi.fn(), vi.fn()];
  await Promise.all(callbacks.map((callback, index) => manager.downloadNotes({ index }, callback)));
  vi.useRealTimers();
  for (const { data } of asked) answer('doneCallback', { ...data });
  expect(callbacks.map(({ mock }) => mock.calls)).toEqual([[[{ index: 0 }]], [[{ index: 1 }]]]);
});

test('what cannot be meant is refused', async () => {
  await expect(manager.startDownload({}, vi.fn())).rejects.toThrow('not found id');
  await expect(manager.stopDownload(42 as never, vi.fn())).rejects.toThrow('Stopping download ID not found');
  expect(asked).toEqual([]);
});
