/*
 * Tests how a container talks to its page: hooks go out one at a time, and each waits for the
 * page's answer or for 15 s to pass, while signals are held back until the page can take them.
 * `ContainerRoom` answers for the pages, except for hooks in `silent`, which a test answers by
 * hand or lets run out. Later tests cover the registry, the close requests that pages send to
 * `WindowContainerManager`, and the retries.
 */
import { expect, test, vi } from 'vitest';
import { ContainerRoom, settle } from '@test/support/containers';
import { handleRetryContainer } from './retry';
import { WindowContainerManager } from './WindowContainerManager';

vi.mock('@/common/application/windows/pageScripts', () => ({ pageScripts: () => ({}) }));

function open(...silent: string[]) {
  const room = new ContainerRoom();
  for (const hook of silent) room.silent.add(hook);
  return { room, container: room.registry.addContainer(room.config('quiz'))! };
}

/**
 * Gives a container whose page has been bootstrapped. `told()` returns the calls so far and
 * forgets them, so a test sees only what comes after the start.
 */
async function started(...silent: string[]) {
  const opened = open(...silent);
  await opened.container.start();
  await settle();
  opened.room.told();
  return opened;
}

test('a page is bootstrapped first, and then gets what has waited: the recovery, all signals, the hooks', async () => {
  const { room, container } = open('BOOTSTRAP');
  const onComplete = vi.fn();
  // The quotes, the comment, the line separator and the closing tag would break a script into
  // which this text were pasted as it is. It has to reach the page unchanged.
  const awkward = `'); throw 1; //"\u2028</script>`;
  void container.start({ params: { uid: 7, text: awkward }, onComplete });
  container.receiveSignal([{ n: 1 }, { n: 2 }]);
  void container.recover([{ n: -1 }]);
  // Of two recoveries that wait, only the later is sent, whereas signals that wait are joined into
  // one call in their order.
  void container.recover([{ n: 0 }]);
  await settle();
  container.receiveSignal([{ n: 3 }]);
  container.update({ params: { page: 2 } });
  // The start is complete before the page has answered BOOTSTRAP, yet everything else still waits
  // for that answer.
  expect(onComplete).toHaveBeenCalledOnce();
  expect(await room.window.getTopBrowserView()).toMatchObject({ name: 'quiz', bounding: { width: 1280, height: 720 } });
  expect(room.calls).toHaveLength(1);

  room.answer(room.page('quiz'), 'BOOTSTRAP');
  await settle();
  expect(room.calls).toMatchObject([
    { call: 'BOOTSTRAP', value: { uid: 7, text: awkward, userRole: '2', isRecovery: false } },
    { call: 'recover', value: [{ n: 0 }] },
    { call: 'signals', value: [{ n: 1 }, { n: 2 }, { n: 3 }] },
    { call: 'UPDATE', value: { page: 2 } },
  ]);
});

test('a hook that is asked for during the load follows the bootstrap', async () => {
  const { room, container } = open();
  void container.start();
  container.update();
  container.receiveSignal([{}]);
  await settle();
  expect(room.told()).toEqual(['BOOTSTRAP', 'signals', 'UPDATE']);
});

test('signals of a pause come before RESUME, and a reset drops them', async () => {
  const { room, container } = await started();
  // The methods are called without their container, so they must not depend on the caller for
  // `this`.
  for (const wake of [container.promisedResume, container.promisedReset]) {
    await container.promisedPause();
    container.receiveSignal([{}]);
    await wake();
  }
  // Of these calls only `signals` carries a value, so a single one means that the second batch was
  // dropped. This must be read before `told()` empties the list.
  expect(room.calls.filter(({ value }) => value !== undefined)).toHaveLength(1);
  expect(room.told()).toEqual(['PAUSE', 'signals', 'RESUME', 'PAUSE', 'RESET']);
});

test('a hook that its own page does not answer fails after 15 s, and the next one runs', async () => {
  const { room, container } = await started('UPDATE');
  const onError = vi.fn();
  container.update({ onError });
  container.reset();
  // This is the right hook name from the wrong page. It must not end the wait, so UPDATE still
  // runs into its timeout.
  room.answer(room.page('room'), 'UPDATE');
  await settle(14_999);
  expect(room.told()).toEqual(['UPDATE']);
  await settle(1);
  const message = '容器任务超时 name=quiz task=UPDATE';
  expect(onError.mock.calls).toEqual([[{ timeout: true, name: 'quiz', task: 'UPDATE', message, sourceType: 106 }]]);
  expect(room.told()).toEqual(['RESET']);
});

test('an answer that names no hook ends the task, and signals wait for one that does', async () => {
  const { room, container } = await started('UPDATE');
  const updated = container.promisedUpdate();
  // Every plain object inherits `constructor`, so a mere lookup by name would take it for a hook.
  room.answer(room.page('quiz'), 'constructor');
  await updated;
  container.receiveSignal([{}]);
  expect(room.told()).toEqual(['UPDATE']);
  room.answer(room.page('quiz'), 'LOAD');
  await settle();
  expect(room.told()).toEqual(['BOOTSTRAP', 'signals']);
});

test('a document that may not call the client cannot end a hook of the page around it', async () => {
  const { room, container } = await started('UPDATE');
  const updated = vi.fn();
  container.update({ onComplete: updated });
  for (const mayCall of [false, true]) {
    expect(updated).not.toHaveBeenCalled();
    room.answer(room.page('quiz'), 'UPDATE', mayCall);
    await settle();
  }
  expect(updated).toHaveBeenCalledOnce();
});

test.each([
  ['a new view', 'LOAD'],
  ['no view', 'none'],
])('a second start with %s ignores answers of the old page', async (_, failing) => {
  const { room, container } = await started();
  const old = room.page('quiz');
  room.silent.add(failing);
  const loader = failing === 'none' ? { load: () => expect.unreachable() } : undefined;
  const onError = vi.fn();
  void container.start({ loader, onError });
  container.receiveSignal([{}]);
  // The old page answers late, after the second start has begun. This must not count: the new LOAD
  // still runs into its 15 s, and the signals are not sent.
  container.hookFinished({ page: old }, { hookName: 'RESET' });
  await settle(15_000);
  expect([room.told(), old.isDestroyed(), container.state]).toEqual([['RESET'], true, 'LOADING']);
  expect(onError).toHaveBeenCalledWith(expect.objectContaining({ task: 'LOAD', timeout: true }));
});

test('if a page does not answer DESTROY, the next call removes its view, and a new start works', async () => {
  const { room, container } = await started('DESTROY');
  // The failure is caught at once, because it comes while `settle` runs, before anything awaits
  // the promise.
  const first = container.promisedDestroy().catch((failure: unknown) => failure);
  await settle(15_000);
  expect(await first).toMatchObject({ task: 'DESTROY' });
  expect(await room.views()).toContain('quiz');
  // The page is not asked a second time, as the single DESTROY below shows. The view and the
  // listeners go without its answer.
  await container.promisedDestroy();
  expect([room.told(), await room.views(), room.listeners.size]).toEqual([['DESTROY'], ['room'], 0]);
  await container.start();
  await settle();
  expect(container.active).toBe(true);
});

test('a recovery ends with the answer of its own page', async () => {
  const { room, container } = await started();
  const done = vi.fn();
  void container.recover([{}])?.then(done);
  for (const name of ['room', 'quiz']) {
    expect(done).not.toHaveBeenCalled();
    container.recoverFinished({ page: room.page(name) });
    await settle();
  }
  expect(done).toHaveBeenCalled();
});

test('the registry never reuses an id, finds the first of a name, and keeps what a failed reset left', async () => {
  const { room, container } = await started('DESTROY');
  const { registry } = room;
  registry.addContainer(room.config('quiz'));
  expect(registry.getContainerByName('quiz')).toBe(container);
  const reset = registry.reset(true).catch(() => 'failed');
  await settle(15_000);
  expect(await reset).toBe('failed');
  // The failed reset keeps both containers, and the next one empties the list. The ids still count
  // on, to container_3.
  expect(registry.containerList.map(({ id }) => id)).toEqual(['container_1', 'container_2']);
  await registry.reset();
  expect([registry.containerList, registry.removeContainer(container)]).toEqual([[], false]);
  expect(registry.addContainer(room.config('quiz'))?.id).toBe('container_3');
});

// After the title come the request, the hook that the page is told, the error, and the views that
// are left, with the top one last. Each request that finds its container leaves 'room' on top,
// even type 2, which tells the page nothing, and a reset that times out.
test.each([
  ['an unknown name', { name: 'other', type: 1 }, '', '目标容器不存在', ['room', 'quiz']],
  ['a reset', { name: 'quiz', type: 0 }, 'RESET', '', ['quiz', 'room']],
  ['a destroy', { name: 'quiz', type: 1 }, 'DESTROY', '', ['room']],
  ['another type', { name: 'quiz', type: 2 }, '', '', ['quiz', 'room']],
  ['a silent page', { name: 'quiz', type: 0 }, 'RESET', '容器任务超时 name=quiz task=RESET', ['quiz', 'room']],
])('a close request: %s', async (what, data, hook, errstr, views) => {
  const { room } = await started(what === 'a silent page' ? hook : '');
  new WindowContainerManager(room.window, room.registry).listen();
  room.ask('room', 'ContainerManagerEnsureClose', { cbKey: 4, data });
  await settle(15_000);
  const answer = { cbKey: 4, type: 'close', errno: errstr ? 1 : 0, errstr, data: '' };
  expect(room.sent('room', 'ContainerManagerReturn')).toEqual([answer]);
  expect(room.told().join()).toBe(hook);
  expect((await room.views()).toSorted()).toEqual(views.toSorted());
  expect((await room.window.getTopBrowserView())?.name).toBe(views.at(-1));
});

test('if a container asks for its own end, no other view gets the answer', async () => {
  const { room } = await started();
  new WindowContainerManager(room.window, room.registry).listen();
  room.ask('quiz', 'ContainerManagerEnsureClose', { cbKey: 0, data: { name: 'quiz', type: 1 } });
  await settle();
  expect([await room.views(), room.sent('room', 'ContainerManagerReturn')]).toEqual([['room'], []]);
});

// The numbers are the most runs allowed and the runs expected. Without a limit, the failing task
// runs three times. The result is true even then, so it says only that the retries are over.
test.each<[string, (bail: (reason: string) => void) => unknown, number | undefined, number]>([
  ['succeeds', () => true, 3, 1],
  ['gives false', () => false, 1, 1],
  ['fails', () => Promise.reject(new Error('no')), undefined, 3],
  ['bails', (bail) => bail('enough'), 3, 1],
  ['bails and never ends', (bail) => new Promise(() => bail('enough')), 3, 1],
])('retries of a task that %s', async (_, work, most, runs) => {
  const task = vi.fn(work);
  expect(await handleRetryContainer(task, most)).toBe(true);
  expect(task).toHaveBeenCalledTimes(runs);
});
