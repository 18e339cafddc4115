import { expect, test } from 'vitest';
import { formatTimestamp, weekdayChar } from './formatTimestamp';

const third = Date.parse('2026-05-03T19:05+08:00');

test.each([
  [third, undefined, '2026-05-03 19:05:00'],
  [third / 1000, 'M月D日', '05月03日'],
  [third, 'yy/mmm d d', '2026/05 03 d'],
  [0, undefined, ''],
])('%d is written by %s as "%s"', (value, pattern, text) => expect(formatTimestamp(value, pattern)).toBe(text));

test('the third of May 2026 is a Sunday', () => expect(weekdayChar(third)).toBe('日'));
