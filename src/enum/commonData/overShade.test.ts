import { expect, it, vi } from 'vitest';
import { overShadeViews } from './overShade';

it('calls the last listener with the number of those left', () => {
  const { addOverShadeListener, overShadeEmiter } = overShadeViews();
  const [a, b, again] = [vi.fn(), vi.fn(), vi.fn()];
  overShadeEmiter();
  addOverShadeListener('a', a);
  addOverShadeListener('b', b);
  addOverShadeListener('a', again);
  overShadeEmiter();
  expect([a.mock.calls, b.mock.calls]).toEqual([[], [[1]]]);
  overShadeEmiter();
  expect(a).toHaveBeenCalledWith(0);
  expect(again).not.toHaveBeenCalled();
});
