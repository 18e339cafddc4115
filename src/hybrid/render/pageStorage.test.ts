// @vitest-environment jsdom
// @vitest-environment-options { "url": "https://client.invalid/static/offline/" }
import { expect, test, vi } from 'vitest';
import { change, outgrowStorage, storageEntries } from './pageStorage';

test('a built-in page keeps what a full storage cannot take, and games lose nothing', () => {
  localStorage.setItem('speed', '1');
  // Halving from 4194304 down to 1 leaves so little room that even the short entries below no
  // longer fit.
  for (let length = 2 ** 22; length >= 1; length /= 2) {
    try {
      localStorage.setItem(`level${length}`, '#'.repeat(length));
    } catch {
      // The next one is smaller.
    }
  }
  const game = storageEntries().slice(1);
  const client = { callSync: () => [['opened', '7']], send: vi.fn() };
  outgrowStorage(client as unknown as Parameters<typeof outgrowStorage>[0]);
  expect(localStorage.getItem('opened')).toBe('7');
  localStorage.removeItem('opened');
  const [pupil, speed] = [
    { key: 'pupil', val: '小明' },
    { key: 'speed', val: '1.25' },
  ];
  change([pupil, speed]);
  expect([localStorage.getItem('pupil'), localStorage.getItem('speed')]).toEqual(['小明', '1.25']);
  // The old "1" is still stored, so speed keeps its first place while its value comes from memory.
  // The pupil exists only in memory and so comes last.
  expect(storageEntries()).toEqual([speed, ...game, pupil]);
  change([{ key: 'pupil', val: null }]);
  // As long as the stored "1", so it fits, and the "1.25" in memory is forgotten.
  localStorage.setItem('speed', '2');
  expect([localStorage.getItem('pupil'), localStorage.getItem('speed')]).toEqual([null, '2']);
  expect(storageEntries()).toEqual([{ key: 'speed', val: '2' }, ...game]);
  // The channel name is cut off. A key without a value tells the client to forget it.
  expect(client.send.mock.calls.map((call: unknown[]) => call.slice(1))).toEqual([
    ['opened'],
    ['pupil', '小明'],
    ['speed', '1.25'],
    ['pupil'],
    ['speed'],
  ]);
});
