// @vitest-environment jsdom
// @vitest-environment-options { "url": "https://client.invalid/lecture/7/game/" }
import { beforeEach, expect, test } from 'vitest';
import { changeBuiltIn, holdRoom, storageEntries } from './pageStorage';

beforeEach(() => localStorage.clear());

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

test('a game that fills the storage leaves room for the built-in pages, and loses nothing', () => {
  const pupil = { key: 'pupil', val: '小明'.repeat(30_000) };
  holdRoom();
  fill();
  const game = storageEntries();
  changeBuiltIn([pupil]);
  expect(storageEntries()).toEqual([...game, pupil]);

  // What is left now is held again.
  holdRoom();
  fill();
  const later = { key: 'later', val: '1'.repeat(60_000) };
  changeBuiltIn([later]);
  expect(storageEntries()).toEqual(expect.arrayContaining([...game, pupil, later]));
});

test('if the room is not enough, the largest entries of a built-in page are left out', () => {
  fill();
  const game = storageEntries();
  changeBuiltIn([
    { key: 'drafts', val: '1'.repeat(2 ** 22) },
    { key: 'pupil', val: null },
    { key: 'pupil', val: '小明'.repeat(100) },
    { key: game[0].key, val: null },
  ]);
  const keys = game.map(({ key }) => key);
  expect(storageEntries().map(({ key }) => key)).toEqual([...keys.slice(1), 'pupil']);
});
