// @vitest-environment jsdom
import { beforeEach, expect, test } from 'vitest';
import { changeBuiltIn, makeRoom } from './pageStorage';

const lengths = () =>
  Object.fromEntries(Object.entries<string>({ ...localStorage }).map(([key, val]) => [key, val.length]));
const MOST = 5_000_000;

beforeEach(() => localStorage.clear());

test('only a full storage loses entries, the largest first, and the pupil’s entries last', () => {
  Object.assign(localStorage, { small: '1', game: '2'.repeat(MOST / 2), pupil: '3'.repeat(MOST / 4) });
  makeRoom();
  expect(lengths()).toEqual({ small: 1, game: MOST / 2, pupil: MOST / 4 });

  localStorage.level = '4'.repeat(MOST / 4 - 100);
  changeBuiltIn([
    { key: 'pupil', val: '5'.repeat(MOST / 4 + 1000) },
    { key: 'small', val: null },
  ]);
  expect(lengths()).toEqual({ level: MOST / 4 - 100, pupil: MOST / 4 + 1000 });
});

test('a game’s entry among the changes is left out if there is no other way', () => {
  localStorage.game = '1'.repeat(MOST - 10);
  changeBuiltIn([
    { key: 'game', val: localStorage.game as string },
    { key: 'pupil', val: '小明' },
  ]);
  expect(lengths()).toEqual({ pupil: 2 });
});
