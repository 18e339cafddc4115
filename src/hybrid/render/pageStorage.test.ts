// @vitest-environment jsdom
import { expect, test } from 'vitest';
import type { StorageChange } from '../sharedIPC/privateChannels';
import { change, openStorage, storageEntries } from './pageStorage';

/** Fills the storage to its last character. */
function fill(): void {
  for (let length = 2 ** 22; length >= 1; length /= 2) {
    try {
      localStorage.setItem(`level${length}`, '#'.repeat(length));
    } catch {
      // The next one is smaller.
    }
  }
}

test('in a full storage, a built-in page loses nothing, and neither does the game', () => {
  localStorage.setItem('pupil', '1');
  fill();
  const game = storageEntries().filter(({ key }) => key !== 'pupil');
  const sent: StorageChange[] = [];
  openStorage({
    callSync: (() => [{ key: 'place', val: '12' }]) as never,
    send: ((_channel: string, one: StorageChange) => void sent.push(one)) as never,
  });
  const pupil = { key: 'pupil', val: '小明'.repeat(100) };
  change([pupil]);
  expect([localStorage.getItem('place'), localStorage.getItem('pupil')]).toEqual(['12', pupil.val]);
  expect(storageEntries()).toEqual(expect.arrayContaining([...game, pupil, { key: 'place', val: '12' }]));

  change([
    { key: 'pupil', val: null },
    { key: game[0].key, val: null },
    { key: 'place', val: '13' },
  ]);
  expect([localStorage.getItem('place'), localStorage.getItem('pupil')]).toEqual(['13', null]);
  expect(sent).toEqual([pupil, { key: 'pupil', val: null }, { key: 'place', val: null }]);
});
