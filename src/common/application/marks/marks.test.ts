/*
 * Tests the timing of the start through the shared perfManager, whose observer delivers marks
 * later and not during the call, and the dispatch of page marks on a MarkPointManager of its own.
 */
import { expect, test, vi } from 'vitest';
import { apmTool } from '@/common/monitor';
import { MarkPointManager, perfManager, pointName } from '.';

test('all marks of the start are reported once the home window is in sight', async () => {
  const points = vi.spyOn(apmTool, '_log2APMV2');
  // Marks from one turn of the event loop are delivered together.
  for (const point of [pointName.appSetupStart, pointName.dataBootstrapEnd, pointName.showBeforeClass]) {
    perfManager.mark(point);
  }
  const report = await vi.waitUntil(() => points.mock.calls.at(0)?.[0], 30_000);
  const time = expect.any(Number) as number;
  // appStart is in the report although the test never marks it, because creating the manager does.
  // Points that were not passed have no key at all, and the figures of the machine fall back to 0
  // and empty text.
  expect(report).toEqual({
    point: 'setup_app_perfromance_time',
    appStart: time,
    appSetupStart: time,
    dataBootstrapEnd: time,
    showBeforeClass: time,
    CPUNum: 0,
    totalmem: 0,
    platformName: '',
    systemVer: '',
  });
});

test('a mark goes to the latest processor of its type, whose failure stays there', () => {
  const marks = new MarkPointManager();
  const [first, second] = [vi.fn(), vi.fn()];
  marks.register('LCS', first);
  marks.register('LCS', second);
  marks.handleMarkPoint('LCS', { a: 1 });
  marks.handleMarkPoint('other', {});
  expect([first.mock.calls, second.mock.calls]).toEqual([[], [['LCS', { a: 1 }]]]);
  vi.spyOn(console, 'error').mockImplementation(() => {});
  second.mockImplementation(() => {
    throw new Error('broken');
  });
  expect(() => marks.handleMarkPoint('LCS', {})).not.toThrow();
});
