/*
 * Pins down how `EnergyRecords` turns the groups' scores into rows: order, rank, colour, gain and
 * percentage.
 */
import { expect, test } from 'vitest';
import { EnergyRecords } from './records';

const groups = (scores: number[], totalScore = 100) =>
  scores.map((score, groupId) => ({ groupId, groupName: 'ABCDEFG'[groupId], score, totalScore }));

test('the own group leads among equals, ranks leave no gap, and colours go by first appearance', () => {
  // Group 2 is the own one. B and C share rank 0 with 50 points, and A follows with 1, not 2.
  const rows = new EnergyRecords().update(groups([30, 50, 50, 9, 8, 7, 6]), 2);
  expect(rows.map(({ groupName, rankIndex }) => groupName + rankIndex).join(' ')).toBe('C0 B0 A1 D2 E3 F4 G5');
  expect(rows.map(({ color }) => color)).toEqual([
    undefined,
    '#5cf1d1',
    '#e77f59',
    '#c05af1',
    '#55aaff',
    '#94e373',
    undefined,
  ]);
});

test('a gain is that of the latest update, and a lower score changes nothing', () => {
  // One instance takes all four updates, because a gain depends on the scores before it.
  const records = new EnergyRecords();
  const rows = [20, 35, 30, 35].map((score) => records.update(groups([score]), 0)[0]);
  expect(rows.map(({ score, addScore }) => `${score}+${addScore}`)).toEqual(['20+0', '35+15', '35+15', '35+0']);
});

// 2 of 3 is cut down to 66, a total of 0 gives 0, and 150 of 100 stops at 100.
test.each([
  [29, 100, 29],
  [2, 3, 66],
  [5, 0, 0],
  [150, 100, 100],
])('%i of %i fills %i percent', (score, total, percent) => {
  expect(new EnergyRecords().update(groups([score], total), 0)[0].percent).toBe(percent);
});
