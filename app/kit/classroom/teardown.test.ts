// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { ClassWindow } from '@test/support/classWindow';

/**
 * The room is loaded first, so `pages[0]` is the room and the given paths follow from index 1.
 * Each page imports the teardown for itself and has its own queue, while the exits are counted for
 * the whole window.
 */
async function classOf(...paths: string[]) {
  const window = new ClassWindow();
  const pages = [];
  for (const path of ['/mix-room-live/room', ...paths]) {
    const { id, classBeforeDestroy: queue } = await window.page(path, () => import('./teardown'));
    pages.push({ id, queue });
  }
  const tearDown = async (data?: object, ms = 0) => (window.emit('classRoomBeforeDestroy', data), window.pass(ms));
  return { window, pages, tearDown, exits: () => window.invokeMethod.exitClassRoom.mock.calls.length };
}

const taking = (ms: number) => ({ name: 'slow', fn: () => new Promise((done) => setTimeout(done, ms)) });

test('a failing task ends its own phase alone, and "end" tasks come last', async () => {
  const { pages, tearDown, exits } = await classOf();
  const ran: string[] = [];
  for (const name of ['end 1', 'plain 1', 'end 2', 'fails', 'skipped']) {
    const fn = async (autoClose: boolean) => {
      ran.push(`${name} ${autoClose}`);
      if (name === 'fails') throw new Error(name);
    };
    // The first word of the name is the type. 'plain 1', 'fails' and 'skipped' therefore share the
    // first phase, where the error drops 'skipped', and both 'end' tasks still run in the second.
    pages[0].queue.add({ name, fn, type: name.split(' ')[0] });
  }
  await tearDown();
  expect(ran).toEqual(['plain 1 true', 'fails true', 'end 1 true', 'end 2 true']);
  // A page answers even after a failed task, so the room need not wait for its time limit.
  expect(exits()).toBe(1);
});

test('the room waits for each of two pages with one path, and leaves once though it is asked twice', async () => {
  const { window, pages, tearDown, exits } = await classOf('/chat', '/chat');
  pages[1].queue.add(taking(10));
  pages[2].queue.add(taking(1000));
  await tearDown(undefined, 100);
  // The second request comes at 100 ms and runs the tasks again, but the round goes on. The slow
  // page's first answer is due at 1000 ms, and this stops at 999.
  await tearDown(undefined, 899);
  expect(exits()).toBe(0);
  await window.pass(1);
  expect(exits()).toBe(1);
  // The slow page answers a second time at 1100 ms, when no round is open, so that answer is
  // ignored.
  await window.pass(60_000);
  expect(exits()).toBe(1);
});

test('a teardown that stays and a change of room leave no answers behind for the next one', async () => {
  const { window, pages, tearDown, exits } = await classOf('/chat');
  pages[0].queue.add(taking(10));
  pages[1].queue.add(taking(100));
  await tearDown({ autoClose: false }, 100);
  await tearDown({ autoClose: true, trigger: 'room-change' }, 100);
  // Each round starts with an empty set of answers. Had one been kept from the earlier rounds, the
  // room would leave before the 100 ms of the slower page are over.
  await tearDown(undefined, 99);
  expect([window.heard('canGoClassRoom').length, exits()]).toEqual([1, 0]);
  await window.pass(1);
  expect([window.heard('canGoClassRoom').length, exits()]).toEqual([1, 1]);
});

// The last number is when the room leaves: at once, as the first look drops the missing view; at
// 250 ms, the first look after the view went at 100; or at the limit of 5000.
test.each([
  ['is gone before', 0, 0],
  ['goes meanwhile', 100, 250],
  ['hangs', undefined, 5000],
])('a page that %s keeps nobody in the class', async (_, goesAt, leftAt) => {
  const { window, pages, tearDown, exits } = await classOf('/chat');
  pages[1].queue.add(taking(20_000));
  await window.pass();
  if (goesAt === 0) window.destroy(pages[1].id);
  else if (goesAt) setTimeout(() => window.destroy(pages[1].id), goesAt);
  await tearDown(undefined, leftAt);
  expect(exits()).toBe(1);
  await window.pass(60_000);
  expect(exits()).toBe(1);
});

test('a class without any task can be left', async () => {
  const { tearDown, exits } = await classOf('/chat');
  // No page has registered, and `every` is true for an empty list, so the first look already ends
  // the round.
  await tearDown();
  expect(exits()).toBe(1);
});

test('the room waits for a page that has loaded before it, and leaves though a hook of the exit fails', async () => {
  const window = new ClassWindow();
  const load = async () => ({ ...(await import('./teardown')), ...(await import('./kcef')) });
  // This page registers before the room listens. The room knows of it only because the roll call
  // makes pages with tasks register again.
  (await window.page('/chat', load)).classBeforeDestroy.add(taking(100));
  // The hook throws, so `leave` falls back to calling the client's method directly.
  (await window.page('/mix-room-live/room', load)).addBeforeHook('exitClassRoom', () => expect.fail());
  await window.pass();
  window.emit('classRoomBeforeDestroy');
  await window.pass(99);
  expect(window.invokeMethod.exitClassRoom).not.toHaveBeenCalled();
  await window.pass(1);
  expect(window.invokeMethod.exitClassRoom).toHaveBeenCalledOnce();
});
