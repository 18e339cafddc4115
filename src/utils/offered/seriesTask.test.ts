/*
 * Runs tasks that record their beginnings and ends, to show that they do not overlap and that
 * neither a rejection nor a synchronous throw stops the queue.
 */
import { expect, it, vi } from 'vitest';
import { AsyncSeriesTask } from './seriesTask';

it('runs one task at a time, those added meanwhile too, and goes on after failures', async () => {
  const report = vi.spyOn(console, 'error').mockImplementation(() => {});
  const series = new AsyncSeriesTask();
  const seen: string[] = [];
  const task = (name: string, work = () => {}) =>
    series.add(name, async () => {
      seen.push(`${series.currTask?.name} begins`);
      // Gives a task that wrongly overlaps the chance to begin, which would change the order in
      // `seen`.
      await new Promise((resolve) => setImmediate(resolve));
      seen.push(`${name} ends`);
      work();
    });
  // While a runs, c joins the queue behind b and "thrown", so it begins last.
  task('a', () => task('c'));
  task('b', () => {
    throw new Error('b failed');
  });
  series.add('thrown', () => {
    throw new Error('at once');
  });

  const first = series.run();
  expect(series.isRunning).toBe(true);
  expect(await series.run()).toBe(false);
  expect(await first).toBe(true);
  expect(seen).toEqual(['a begins', 'a ends', 'b begins', 'b ends', 'c begins', 'c ends']);
  expect(report).toHaveBeenCalledTimes(2);
  expect([series.isRunning, series.currTask]).toEqual([false, null]);
});
