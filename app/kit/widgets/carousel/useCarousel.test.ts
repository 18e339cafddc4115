/*
 * Steps through strips of five, four and two courses, with two in view, and checks that moving
 * stops at both ends.
 */
import { expect, test } from 'vitest';
import { useCarousel } from './useCarousel';

test.each([
  { count: 5, pages: 3, next: [2, 4, 4], lit: [true, false, false] },
  { count: 4, pages: 2, next: [2, 2], lit: [false, false] },
  { count: 2, pages: 1, next: [0], lit: [false] },
])('$count courses, two at a time', ({ count, pages, next, lit }) => {
  const carousel = useCarousel(
    () => count,
    () => 2,
  );
  expect(carousel.pages.value).toBe(pages);
  for (const [n, index] of next.entries()) {
    carousel.next();
    // One card takes 340 + 20 = 360 pixels. At index 0 both sides are -0, which `toEqual` would
    // tell from 0.
    expect([carousel.shift.value, carousel.hasNext.value]).toEqual([-index * 360, lit[n]]);
  }
  carousel.goTo(0);
  carousel.previous();
  expect([carousel.page.value, carousel.hasPrevious.value]).toEqual([0, false]);
});
