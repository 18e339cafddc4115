// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { eventBus } from '../../../shell/eventBus';
import { homeAppStore } from '../../../shell/store';
import { TestProgress, TestStatus } from './checkItems';
import { createDeviceCheck } from './useDeviceCheck';

// Both the storage and the store outlive a single test. The version is fixed because it is part of
// the key that the last test reads, `IS_DEVICE_TESTED500`.
beforeEach(() => {
  localStorage.clear();
  homeAppStore.commit('setVersionCode', '500');
});

/** Answers the steps, and returns the devices that they have tested. */
function answer(check: ReturnType<typeof createDeviceCheck>, ...answers: boolean[]): number[] {
  // The device has to be read before `advance`, which already makes the next one current.
  return answers.map((isUsable) => {
    const device = check.curTestDevice.value;
    check.modifyStatus(isUsable ? TestStatus.SUCCESSED : TestStatus.FAILED);
    check.advance();
    return device;
  });
}

// Each row holds the answers in the order of the queue, then the devices expected to fail. For
// example, false, true, false fails devices 0 and 2.
test.each([
  [
    [false, false, true],
    [0, 1],
  ],
  [
    [false, true, false],
    [0, 2],
  ],
  [[true, false, true], [1]],
])('after the answers %j only the failed devices are asked for again', (answers, failed) => {
  const check = createDeviceCheck(vi.fn());
  check.begin();
  expect(answer(check, ...answers)).toEqual([0, 1, 2]);
  expect([check.failed.value, check.title.value]).toEqual([failed, '很遗憾，设备检测未通过！']);
  check.reTestFail();
  // One good answer for each failed device is enough, since the second round skips the devices
  // that passed.
  expect(answer(check, ...failed.map(() => true))).toEqual(failed);
  expect([check.testPorgress.value, check.failed.value]).toEqual([TestProgress.TESTED, []]);
});

// A missing or unreadable record starts from the flag 'true'. A readable one keeps its own fields,
// and only its day and `checked` are replaced.
test.each([
  ['none', undefined, { flag: 'true' }],
  ['a damaged one', '{"flag":', { flag: 'true' }],
  ['one of another day', '{"flag":"false","expiry":"20200101","more":1}', { flag: 'false', more: 1 }],
])('finishing notes the day in the record of the last check: %s', (_, stored, kept) => {
  // Month 0 is January. The time is local, as is the day that dayjs formats, so 20260105 is
  // expected in any time zone.
  vi.useFakeTimers({ now: new Date(2026, 0, 5, 23, 59) });
  if (stored) localStorage.ENG_DEVICE_CHECK = stored;
  const check = createDeviceCheck(vi.fn());
  check.begin();
  // The camera fails here on purpose: finishing writes the record whatever the result.
  answer(check, true, true, false);
  check.finish();
  const record: unknown = JSON.parse(String(localStorage.ENG_DEVICE_CHECK));
  expect(record).toEqual({ ...kept, expiry: '20260105', checked: 'true' });
  vi.useRealTimers();
});

test.each([
  ['a passed one by its button', [true, true, true], 'finish', true],
  ['a passed one by the cross', [true, true, true], 'close', true],
  ['a failed one by its button', [true, false, true], 'finish', true],
  ['a failed one by the cross', [true, false, true], 'close', false],
  ['one that has only begun', [true], 'close', false],
] as const)('leaving %s: is the course told, once?', (_, answers, by, isTold) => {
  const emit = vi.spyOn(eventBus, '$emit');
  const leave = vi.fn();
  const check = createDeviceCheck(leave);
  check.begin();
  answer(check, ...answers);
  check[by]();
  // Each call has one argument, so the flattened calls are the names of the events in order.
  // Comparing the whole list also catches an event sent twice, which could happen because `finish`
  // calls `close`.
  expect(emit.mock.calls.flat()).toEqual(['closeDeviceTest', ...(isTold ? ['checkDeviceFinish'] : [])]);
  expect([leave.mock.calls.length, localStorage.IS_DEVICE_TESTED500]).toEqual([1, isTold ? 'true' : undefined]);
  // Without this, the next row would spy on a method that is already spied on and see old calls.
  emit.mockRestore();
});
