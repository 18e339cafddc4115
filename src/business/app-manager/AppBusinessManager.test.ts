/*
 * Drives an `AppBusinessManager` through stages and class events, and checks what it emits on
 * `globalEventHub` and passes to `apmTool`. The hub is shared by the tests, while the manager and
 * `heard` are new for each.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { apmTool } from '@/common/monitor';
import globalEventHub, { IAppGlobalEventEnum as Event } from '@/lifecycle/AppEvent';
import { AppBusinessManager } from './AppBusinessManager';

let manager: AppBusinessManager;
let heard: unknown[][];
const common = vi.spyOn(apmTool, '_updateCommonArgs');

beforeEach(() => {
  // Without this, managers of earlier tests would hear the events too, and each would report an
  // entry time of its own.
  globalEventHub.clear();
  manager = new AppBusinessManager();
  manager.bindEvent();
  heard = [];
  for (const event of [Event.APP_CLASS_EXITED, Event.STAGE_CHANGED]) {
    globalEventHub.on(event, (...args: unknown[]) => heard.push([event, ...args]));
  }
});

test('a class has ended when the home page is back after a room, not otherwise', () => {
  manager.stage('APP_INDEX_PAGE');
  manager.stage('APP_ENTER_ROOM', { lessonId: 1, courseId: 2, roomType: 120 });
  manager.stage('APP_INDEX_PAGE', { from: 'ExitRoomEntry' });
  expect(heard).toEqual([
    ['STAGE_CHANGED', 'APP_INDEX_PAGE'],
    ['STAGE_CHANGED', 'APP_ENTER_ROOM'],
    ['APP_CLASS_EXITED', {}],
    ['STAGE_CHANGED', 'APP_INDEX_PAGE'],
  ]);
  // The first home page adds no call, because only one with `from` counts as the way back from a
  // room.
  expect(common.mock.calls.flat()).toEqual([
    { lessonid: 1, courseid: 2 },
    { lessonid: '', courseid: '' },
  ]);
});

test('waiting for a stage ends with the next change, whichever stage that is', () => {
  const [right, wrong] = [vi.fn(), vi.fn()];
  manager.stageChange('APP_INDEX_PAGE', right);
  manager.stageChange('APP_ENTER_ROOM', wrong);
  manager.stage('APP_INDEX_PAGE');
  manager.stage('APP_ENTER_ROOM');
  expect([right.mock.calls, wrong.mock.calls]).toEqual([[['APP_INDEX_PAGE']], []]);
});

test('the time to enter a class is measured from the last entry', () => {
  vi.useFakeTimers();
  const points = vi.spyOn(apmTool, '_log2APMV2');
  const durations = () => points.mock.calls.map(([{ duration }]) => duration);
  globalEventHub.emit(Event.APP_CLASS_ENTERED, {});
  // The second entry replaces the time of the first, so 1200 ms are reported and not 1700. The
  // class entered before both has no start time, and so reports nothing.
  for (const pause of [500, 1200]) {
    globalEventHub.emit(Event.APP_BEFORE_CLASS_ENTER);
    vi.advanceTimersByTime(pause);
  }
  globalEventHub.emit(Event.APP_CLASS_ENTERED, {});
  expect(durations()).toEqual([1200]);
  vi.useRealTimers();
});
