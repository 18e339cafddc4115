/*
 * Checks in which order LifeCycleTask empties its lists, which failures it keeps and how often it
 * tries them again. The tasks push to an array or are mocks, so that order and number of calls can
 * be compared.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { StudentLifeCycle } from '.';
import { LifeCycleTask } from './task';

const failing = () => vi.fn(() => Promise.reject(new Error('no')));

test('a phase runs its tasks in order, and keeps only those whose promise fails', async () => {
  const life = new StudentLifeCycle();
  const ran: string[] = [];
  const late = failing();
  const slow = () => new Promise((done) => setTimeout(done, 5)).then(() => ran.push('slow'));
  // The third task throws before there is a promise, so it is logged but not kept, and the fourth
  // still runs.
  for (const task of [slow, late, () => JSON.parse('{') as unknown, () => ran.push('last')])
    life.tasks.add('startup', task);
  await Promise.all([life.startup(), life.endClass()]);
  await life.startup();
  expect([ran, life.tasks.errorTask()]).toEqual([['slow', 'last'], [late]]);
});

test('a batch runs the first task of each list', async () => {
  const tasks = new LifeCycleTask();
  const ran: string[] = [];
  // The first letter is the list's name: "b" holds b1 and b2, "a" holds only a1.
  for (const id of ['b1', 'a1', 'b2']) tasks.add(id[0], () => ran.push(id));
  await tasks.batchRunTask();
  expect(ran).toEqual(['b1', 'a1']);
  await tasks.batchRunTask();
  expect(ran).toEqual(['b1', 'a1', 'b2']);
});

test('after three failed retries the next one is delayed, and no task is tried a third time', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const tasks = new LifeCycleTask();
  const all = Array.from({ length: 4 }, failing);
  const runs = () => all.map(({ mock }) => mock.calls.length);
  for (const task of all) tasks.add('inClass', task);
  await tasks.execute('inClass');
  await tasks.retryFailedTask();
  await vi.advanceTimersByTimeAsync(2999);
  // Three failed retries bring the count to 3, so the fourth task waits for the timer at 3000 ms.
  expect(runs()).toEqual([2, 2, 2, 1]);
  await vi.advanceTimersByTimeAsync(1);
  expect([runs(), tasks.errorTask()]).toEqual([[2, 2, 2, 2], []]);
});
