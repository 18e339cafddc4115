// @vitest-environment jsdom
import dayjs from 'dayjs';
import { expect, test, vi } from 'vitest';
import { afterScroll, afterSighting } from './anchors';
import { calendarDaysOf } from './days';
import { smoothScrollTo } from './smoothScrollTo';
import { stepFrom } from './strip';

test.each([
  ['2024-05-15', '上周三 上周四 上周五 上周六 上周日 周一 周二 今天 周四 周五 周六 周日 下周一 下周二 下周三'],
  ['2024-05-19', '上周日 上周一 上周二 上周三 上周四 上周五 上周六 今天 周一 周二 周三 周四 周五 周六 周日'],
])('the days around %s are named by their weeks', (today, names) => {
  expect(calendarDaysOf(dayjs(today), new Map()).map((day) => day.fullWeekName)).toEqual(names.split(' '));
});

test('a day of another year says its year', () => {
  expect(calendarDaysOf(dayjs('2025-01-02'), new Map()).slice(5, 8)).toMatchObject([
    { date: '2024-12-31', fullDateName: '2024年12月31日' },
    { date: '01', fullDateName: '1月01日' },
    { date: '今', fullDateName: '1月02日' },
  ]);
});

const area = { top: 100, bottom: 500 };

test.each([
  ['a later one reaches the top', { index: 3, formerTop: 300, top: 98, bottom: 200 }, 3],
  ['a later one comes in from below', { index: 3, formerTop: 600, top: 490, bottom: 590 }, 2],
  ['an earlier one leaves at the top', { index: 1, formerTop: 90, top: -10, bottom: 95 }, 2],
  ['an earlier one is whole again', { index: 1, formerTop: 0, top: 104, bottom: 200 }, 1],
  ['an earlier one only peeps in', { index: 1, formerTop: -200, top: 10, bottom: 110 }, 2],
  ['the current one sinks below a tall one', { index: 2, formerTop: 400, top: 501, bottom: 600, topOfPrevious: 0 }, 1],
  ['a later one sinks below a short one', { index: 5, formerTop: 400, top: 501, bottom: 600, topOfPrevious: 390 }, 2],
])('the current anchor, 2, when %s', (_, seen, current) => {
  expect(afterSighting(2, seen, area)).toBe(current);
});

test.each([
  ['has slipped a little', [92, 200, 300], 0],
  ['has slipped away', [80, 200, 300], 1],
  ['still fills the area', [-50, 600, 700], 0],
  ['was left far behind', [-500, -300, -100, 110, 300], 3],
  ['is the last', [0, 200], 0],
])('the current anchor at rest, when it %s', (_, edges, current) => {
  const anchors = edges.slice(1).map((bottom, n) => ({ top: edges[n], bottom }));
  expect(afterScroll(0, anchors, area)).toBe(current);
});

test('at rest after a jump back, the first anchor that shows its top is current', () => {
  const anchors = [0, 110, 250, 390, 530].map((top) => ({ top, bottom: top + 110 }));
  expect(afterScroll(4, anchors, area)).toBe(1);
});

test.each([
  [200, -1, 158],
  [80, -1, 0],
  [200, 1, 242],
  [252, 1, 336],
] as const)('from %d an arrow of direction %d leads to %d', (offset, direction, target) => {
  expect(stepFrom(offset, direction, { strip: 288, content: 624, item: 36 })).toBe(target);
});

test('an eased scroll ends at its target, and gives way to a later one', () => {
  vi.useFakeTimers();
  const [element, first, second] = [document.createElement('div'), vi.fn(), vi.fn()];
  smoothScrollTo(element, 900, 300, 'scrollTop', first);
  vi.advanceTimersByTime(16 * 4);
  expect(element.scrollTop).toBeCloseTo(200);
  smoothScrollTo(element, 50, 100, 'scrollTop', second);
  vi.runAllTimers();
  expect([element.scrollTop, first.mock.calls.length, second.mock.calls.length]).toEqual([50, 0, 1]);
  vi.useRealTimers();
});

test('a scroll reaches a day that moves because the days before it are built on the way', () => {
  vi.useFakeTimers();
  const element = document.createElement('div');
  let place = 900;
  smoothScrollTo(element, () => place);
  vi.advanceTimersByTime(16 * 15);
  expect(element.scrollTop).toBe(900);
  place = 1300;
  vi.runAllTimers();
  expect(element.scrollTop).toBe(1300);
  vi.useRealTimers();
});
