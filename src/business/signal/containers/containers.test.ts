/*
 * Checks the signal managers in a simulated room. `open` builds packages, registry and manager,
 * `send` hands in a batch and lets the room settle, and the expectations read which calls reached
 * the pages and what the hooks heard. Calls named in `room.silent` get no answer, which leads to
 * time-outs when `settle` is given enough milliseconds. `openLesson` adds packages that arrive on
 * demand, for the tests of waiting. `room.told()` also empties the record of calls, so a bare call
 * of it sets a new starting point.
 */
import { expect, test, vi } from 'vitest';
import { WindowContainerManager } from '@/business/container/WindowContainerManager';
import { v2MonitorManage } from '@/common/monitor';
import { ContainerRoom, packageFolder, settle } from '@test/support/containers';
import type { SignalRecord } from '../types';
import { AIContainerSignalManager, type BaseContainerSignalManager, ContainerSignalManager, type SignalHook } from '.';

// Vitest moves this call above the imports, so the containers already load with the replacement.
vi.mock('@/common/application/windows/pageScripts', () => ({ pageScripts: () => ({}) }));

const [NORMAL, UPDATE, RESET, BOOTSTRAP, CLOSE] = [10, 11, 12, 13, 14];
/**
 * Gives each signal number its type. One type is text, because both forms must be read.
 */
const everyType = { [NORMAL]: 0, [UPDATE]: '1', [RESET]: 2, [BOOTSTRAP]: 3, [CLOSE]: 4 };

type Packages = Record<string, Parameters<typeof packageFolder>[0]>;
type Kind = typeof ContainerSignalManager | typeof AIContainerSignalManager;

function open(packages: Packages = { quiz: everyType }, Manager: Kind = ContainerSignalManager) {
  const room = new ContainerRoom();
  const filter = {
    _filterMsgIdByInteractId: <Signal extends SignalRecord>(all: readonly Signal[]) =>
      all.filter((one) => !one.excluded),
  };
  const manager: BaseContainerSignalManager = new Manager(() => ({ uid: 7, resourceSplit: 0 }), room.registry, filter);
  const descriptions = Object.entries(packages).map(([name, signals]) => ({
    ...room.config(name, { rootPath: packageFolder(signals) }),
    resourcePath: '/resources',
    resourceSplit: 1,
  }));
  // The registry must know the containers before signals come, or the manager would find none for
  // them.
  for (const description of descriptions) room.registry.addContainer(description);
  manager.registerContainer(descriptions);
  const send = (...signals: (number | SignalRecord)[]) => {
    manager.handleSignalsWithFilter(signals.map((one) => (typeof one === 'number' ? { sig_no: one } : one)));
    return settle();
  };
  const watch = () => {
    const hook = { afterSignalHandled: vi.fn(), errorSignalHandled: vi.fn() };
    // The hook has to call `next`. Without that, watching would hold back every signal.
    manager.addHooks({ ...hook, beforeSignalHandled: (_record, next) => next() });
    return hook;
  };
  return { room, manager, send, watch, rootPath: descriptions[0].rootPath };
}

test('each type of signal starts its operation of the container, with its parameters and log steps', async () => {
  const { room, send, rootPath } = open();
  const steps = vi.spyOn(v2MonitorManage, 'signLogUpload');
  const opening = { sig_no: BOOTSTRAP, trace_id: 't', smt: 1, data: { tid: 5, interactId: 6, other: 1 } };
  const turning = { sig_no: UPDATE, sourceType: 'overlaid', data: { page: 2 } };
  // Of these seven signals, 99 has no owner and the first CLOSE is excluded, which leaves five.
  // The first number is text here, and the page must get it as a number.
  await send({ ...opening, sig_no: `${BOOTSTRAP}` }, 99, { sig_no: CLOSE, excluded: 1 }, NORMAL, turning, RESET, CLOSE);

  const common = { rootPath, sourceType: 106, internalProgramPath: `${rootPath}/`, interactSourcePath: '/resources' };
  const [bootstrap, signals, update] = room.calls.map(({ value }) => value as Record<string, unknown>);
  expect(room.told()).toEqual(['BOOTSTRAP', 'signals', 'UPDATE', 'RESET', 'DESTROY']);
  const tracePoint = { traceId: 't', sigNo: BOOTSTRAP, smt: 1 };
  expect(bootstrap).toMatchObject({
    ...common,
    uid: 7,
    resourceSplit: 1,
    interactId: 6,
    signoData: opening,
    tracePoint,
  });
  expect(bootstrap.pageInfo).toEqual({ ...opening, tid: 5, interactId: 6 });
  expect(signals).toEqual([{ sig_no: NORMAL }]);
  // The signal's own `sourceType`, 'overlaid', gives way to the 106 of the package.
  expect(update).toEqual({ ...turning, ...common, signoData: turning, tracePoint: {}, resourceSplit: 1, isAIClass: 0 });
  expect(await room.views()).toEqual(['room']);
  // The ten entries are two steps for each of the five signals.
  expect(steps.mock.calls.map(([, step]) => step).filter((step) => step !== 2)).toEqual([8, 9, 8, 9, 8, 9, 8, 9, 8, 9]);
});

test('a restored signal, whose data is JSON text, tells its page the same, and the text as it is', async () => {
  const { room, send } = open();
  const signal = { sig_no: BOOTSTRAP, data: '{"tid":5,"interactId":6}' };
  await send(signal);
  // `pageInfo` gets its fields out of the parsed text, but its `data` is still the text.
  const pageInfo = { ...signal, tid: 5, interactId: 6 };
  expect(room.calls[0].value).toMatchObject({ interactId: 6, signoData: signal, pageInfo });
});

test('a number belongs to the last who claims it, and a broken file costs only its own container', async () => {
  // `first` and `last` both claim 2. `broken` ends after its first brace, and the packages behind
  // it must still be registered.
  const packages = { first: { 1: 3, 2: 3 }, broken: '{', odd: '{"signalNo":7}', last: { 2: 3, 3: 1, 4: 4, 5: 4 } };
  const { room, manager, send } = open(packages);
  await send(2);
  expect(room.calls).toMatchObject([{ name: 'last', call: 'BOOTSTRAP' }]);
  // 1 has no close in its package, so the answer is 0. 2 gets 4, the first of two closes. 3 is an
  // update, which looks for a reset and finds none. 9 belongs to no container.
  expect([1, 2, 3, 9].map((number) => manager.queryContainerCloseSignal(number))).toMatchObject([
    { name: 'first', signalType: 3, closeSignalNo: 0, closeSignalType: 4 },
    { name: 'last', signalType: 3, closeSignalNo: 4, closeSignalType: 4 },
    { name: 'last', signalType: 1, closeSignalNo: 0, closeSignalType: 2 },
    undefined,
  ]);
});

test.each<[string, SignalHook, string[]]>([
  ['refuses', { beforeSignalHandled: () => {} }, []],
  ['has nothing to say before', {}, []],
  ['fails', { beforeSignalHandled: () => Promise.reject(new Error('no')) }, ['BOOTSTRAP']],
  [
    'passes late',
    { beforeSignalHandled: (_, next) => new Promise((on) => setTimeout(on, 9)).then(next) },
    ['BOOTSTRAP'],
  ],
])('a signal and a hook that %s', async (_, hook, told) => {
  const { room, manager, send, watch } = open();
  // This first hook passes, so the outcome depends on the second one alone.
  const { afterSignalHandled } = watch();
  manager.addHooks(hook);
  await send(BOOTSTRAP);
  await settle(10);
  expect(room.told()).toEqual(told);
  expect(afterSignalHandled).toHaveBeenCalledTimes(told.length);
});

// The number of tries is the first attempt plus the retry maximum: 1 + 3 for live and 1 + 1 for
// AI.
test.each([
  ['live', ContainerSignalManager, 4],
  ['AI', AIContainerSignalManager, 2],
])('a container of a %s room that has used up its retries gets no new ones', async (_, Manager, tries) => {
  const { room, send, watch } = open(undefined, Manager);
  await send(BOOTSTRAP);
  const { afterSignalHandled, errorSignalHandled } = watch();
  room.silent.add('UPDATE');
  // The first update uses up all retries, so the second one is sent just once.
  for (const expected of [tries, 1]) {
    room.told();
    await send(UPDATE);
    await settle(100_000);
    expect(room.told()).toHaveLength(expected);
  }
  expect(errorSignalHandled).toHaveBeenCalledTimes(tries + 1);
  // Retries are not reported as ends of their own, so two updates give two calls.
  expect(afterSignalHandled).toHaveBeenCalledTimes(2);
});

test('an update that a newer signal has replaced, and a load, are reported and not tried again', async () => {
  const { room, send, watch } = open();
  const { errorSignalHandled } = watch();
  await send(BOOTSTRAP);
  room.silent.add('UPDATE').add('LOAD');
  await send(UPDATE);
  await send(BOOTSTRAP);
  await settle(100_000);
  // There is one UPDATE, as the second BOOTSTRAP has replaced it before the time-out. That
  // BOOTSTRAP reaches the open page as RESET.
  expect(room.told()).toEqual(['BOOTSTRAP', 'UPDATE', 'RESET']);
  expect(errorSignalHandled.mock.calls).toMatchObject([[{ task: 'UPDATE' }], [{ task: 'LOAD' }]]);
});

test('an unanswered reset delays the signals behind it until it times out, and no longer', async () => {
  const { room, send, watch } = open();
  const { afterSignalHandled, errorSignalHandled } = watch();
  room.silent.add('RESET');
  await send(BOOTSTRAP, RESET, CLOSE);
  await settle(15_000);
  expect(room.told()).toEqual(['BOOTSTRAP', 'RESET', 'DESTROY']);
  // Index 1 is the RESET, between BOOTSTRAP and CLOSE. Its failure goes to the after hook and not
  // to the error hook.
  expect(afterSignalHandled.mock.calls[1]).toMatchObject([{ failure: { task: 'RESET' } }]);
  expect(errorSignalHandled).not.toHaveBeenCalled();
});

test('the view of a closed interaction that hangs is removed, and the view of the next one stays', async () => {
  const { room, send } = open();
  room.silent.add('DESTROY');
  await send(BOOTSTRAP, CLOSE);
  await settle(14_999);
  expect(await room.views()).toContain('quiz');
  await settle(1);
  expect(await room.views()).toEqual(['room']);

  await send(BOOTSTRAP, CLOSE);
  // This opens while the old page still hangs. When the old time limit passes, only the old view
  // may go.
  await send(BOOTSTRAP);
  await settle(15_000);
  expect([room.told().at(-1), await room.views()]).toEqual(['BOOTSTRAP', ['room', 'quiz']]);
});

/**
 * `n` marks a signal, so that `numbersIn` can find it again among the calls to the pages.
 */
const numbered = (sig_no: number, n: number, more = {}) => ({ sig_no, n, ...more });

/** Returns the numbers of the updates and signals that the pages have got, in order. */
const numbersIn = ({ calls }: ContainerRoom) =>
  calls.flatMap(({ value }) => [value].flat().flatMap((one) => (one as { n?: number } | undefined)?.n ?? []));

test('the signals of a container keep their order across batches and do not wait for other containers', async () => {
  const { room, send } = open({ slides: everyType, quiz: { 1: 3, 2: 1 } });
  await send(BOOTSTRAP, 1);
  // The first two sends are not awaited, so three batches overlap.
  void send(numbered(UPDATE, 1), numbered(UPDATE, 2));
  void send(numbered(NORMAL, 3), numbered(UPDATE, 4));
  await send(numbered(UPDATE, 5));
  expect(numbersIn(room)).toEqual([1, 2, 3, 4, 5]);

  room.told();
  room.silent.add('RESET');
  // The unanswered reset belongs to `slides`, so 6 and 7 must reach `quiz` before its 15 seconds
  // are over.
  await send(RESET, numbered(2, 6));
  await send(numbered(2, 7));
  expect(numbersIn(room)).toEqual([6, 7]);
  await settle(15_000);
  expect(numbersIn(room)).toEqual([6, 7]);
});

test('signals and hooks keep their common order, also if they come while the page loads', async () => {
  const { room, send } = open();
  // All of this is one batch, so what follows BOOTSTRAP is there before the page has loaded.
  await send(BOOTSTRAP, numbered(NORMAL, 1), numbered(UPDATE, 2), numbered(NORMAL, 3), RESET, numbered(NORMAL, 4));
  expect(room.told()).toEqual(['BOOTSTRAP', 'signals', 'UPDATE', 'signals', 'RESET', 'signals']);
});

/** Opens an interaction whose packages arrive when the test calls `bring`. */
async function openLesson() {
  const opened = open();
  const { room, manager, send } = opened;
  const packages = new Map<unknown, { there: Promise<void>; bring: () => void }>();
  manager.addHooks({
    // Only a `tid` with an entry in `packages` is waited for. For others this gives undefined and
    // they go on at once.
    signalArrived: ({ signal }) => packages.get(signal.tid)?.there,
    beforeSignalHandled: (_record, next) => next(),
  });
  await send(BOOTSTRAP);
  room.told();
  // `tid` stands twice: outside for the hook above, and in `data`, where the manager reads the
  // page.
  const turn = (sig_no: number, tid: number, n: number) => ({ sig_no, tid, data: { tid }, n });
  const bring = async (tid: number) => {
    packages.get(tid)?.bring();
    await settle();
  };
  for (const tid of [5, 6]) {
    let come = () => {};
    packages.set(tid, { there: new Promise((on) => (come = on)), bring: () => come() });
  }
  return { ...opened, bring, turn, page: (tid: number, n: number) => turn(UPDATE, tid, n) };
}

type Lesson = Awaited<ReturnType<typeof openLesson>>;

const stroke = (n: number) => numbered(NORMAL, n);
/**
 * 5 and 6 have a package to wait for in `openLesson`, 7 has none.
 */
const [LATE, LATER, THERE] = [5, 6, 7];

// Each step brings one package and lists all numbers that the page has got so far; 0 brings none.
// In the fourth case 0 passes at once and package 6 comes first: 1 and 2 are dropped, 3 and 4
// follow, and the late package 5 changes nothing.
test.each<[string, (one: Lesson) => SignalRecord[], steps: [number, number[]][]]>([
  ['with its strokes and steps', ({ page }) => [page(LATE, 1), stroke(2), numbered(UPDATE, 3)], [[LATE, [1, 2, 3]]]],
  ['and what is said of the same page', ({ page }) => [page(LATE, 1), stroke(2), page(LATE, 3)], [[LATE, [1, 2, 3]]]],
  [
    'until the next one, which is late, too',
    ({ page }) => [page(LATE, 1), stroke(2), page(LATER, 3), stroke(4)],
    [
      [LATE, [1, 2]],
      [LATER, [1, 2, 3, 4]],
    ],
  ],
  [
    'and is left out when the next one comes first',
    ({ page }) => [stroke(0), page(LATE, 1), stroke(2), page(LATER, 3), stroke(4)],
    [
      [LATER, [0, 3, 4]],
      [LATE, [0, 3, 4]],
    ],
  ],
  [
    'and is left out for a page that is there',
    ({ page }) => [page(LATE, 1), stroke(2), page(THERE, 3), stroke(4)],
    [
      [0, [3, 4]],
      [LATE, [3, 4]],
    ],
  ],
  ['and is left out after a reset', ({ page }) => [page(LATE, 1), stroke(2), { sig_no: RESET }, stroke(3)], [[0, [3]]]],
])('a page whose package is on its way is waited for %s', async (_, signals, steps) => {
  const lesson = await openLesson();
  const { afterSignalHandled } = lesson.watch();
  // The signals are sent one by one, so the waiting has to work across batches.
  for (const signal of signals(lesson)) await lesson.send(signal);
  for (const [tid, expected] of steps) {
    await lesson.bring(tid);
    expect(numbersIn(lesson.room)).toEqual(expected);
  }
  // The end of a signal is also reported if the signal was left out.
  expect(afterSignalHandled).toHaveBeenCalledTimes(signals(lesson).length);
});

// `repeated` is [1] if the first page is turned to again, and empty if something later has
// replaced or closed it.
test.each<[string, later: (lesson: Lesson) => unknown, repeated: number[]]>([
  ['again', () => {}, [1]],
  ['again after strokes and steps', ({ send }) => send(stroke(2), numbered(UPDATE, 3)), [1]],
  ['no more after a turn to another page', ({ send, page }) => send(page(THERE, 2)), []],
  ['no more when the next page is on its way', ({ send, page }) => send(page(LATE, 2)), []],
  ['no more after a reset', ({ send }) => send(RESET), []],
  ['no more after the end of its interaction', ({ send }) => send(CLOSE), []],
  ['no more when a page has closed it', ({ room }) => room.registry.getContainerByName('quiz')!.promisedDestroy(), []],
])('a page whose package has come too late is turned to %s', async (_, act, repeated) => {
  const lesson = await openLesson();
  const { room, manager, send, page } = lesson;
  const arrived = vi.fn<(record: { signal: SignalRecord }) => void>();
  manager.addHooks({ signalArrived: arrived, beforeSignalHandled: (_record, next) => next() });
  await send(page(THERE + 1, 1));
  await act(lesson);
  room.told();
  // The signal is taken from the hook's record, because `repeatTurn` looks for the same object
  // that the manager has handled.
  manager.repeatTurn(arrived.mock.calls[0][0].signal);
  await settle();
  expect(numbersIn(room)).toEqual(repeated);
});

test('strokes of a page that did not answer do not land on the next one', async () => {
  const { room, send, page } = await openLesson();
  room.silent.add('UPDATE');
  await send(page(THERE, 1), stroke(2), numbered(UPDATE, 3), page(THERE + 1, 4), stroke(5));
  await settle(15_000);
  room.silent.clear();
  await settle(15_000);
  // Stroke 2 belongs to the page that gave no answer and is missing. Stroke 5 follows a page that
  // answered and arrives.
  expect(numbersIn(room)).toEqual([1, 3, 4, 5]);
});

test('signals that arrive before their interaction wait for it', async () => {
  const { room, send, turn } = await openLesson();
  await send(turn(BOOTSTRAP, THERE, 1), turn(CLOSE, THERE, 2), stroke(3), turn(BOOTSTRAP, THERE + 1, 4), stroke(5));
  // A BOOTSTRAP carries its `n` in nested fields, which `numbersIn` does not search. Stroke 3
  // comes after a close and before the next opening, yet it is not lost.
  expect(numbersIn(room)).toEqual([3, 5]);
});

test.each<[string, number, (room: ContainerRoom) => unknown]>([
  ['hangs', 30_000, () => {}],
  ['crashes', 0, (room) => room.page('quiz').crash()],
])('an interaction that %s with much to do is soon closed', async (_, ms, fail) => {
  const { room, send, watch } = open();
  const { afterSignalHandled } = watch();
  await send(BOOTSTRAP);
  room.silent.add('UPDATE').add('DESTROY');
  await send(UPDATE, UPDATE, UPDATE, UPDATE, CLOSE);
  fail(room);
  await settle(ms);
  expect(await room.views()).toEqual(['room']);
  // One BOOTSTRAP, four updates and one CLOSE are each reported once.
  expect(afterSignalHandled).toHaveBeenCalledTimes(6);
  // The page answers again from here on, which shows that nothing of the failed interaction holds
  // up the next one.
  room.silent.clear();
  room.told();
  await send(BOOTSTRAP, UPDATE);
  expect(room.told()).toEqual(['BOOTSTRAP', 'UPDATE']);
});

test('an interaction opens when its package arrives, unless it has been closed meanwhile', async () => {
  const { room, send, bring, turn } = await openLesson();
  await send(CLOSE, turn(BOOTSTRAP, LATE, 1), stroke(2));
  await send(CLOSE);
  await bring(LATE);
  expect([room.told(), await room.views()]).toEqual([['DESTROY'], ['room']]);
  await send(turn(BOOTSTRAP, LATER, 3), RESET, stroke(4));
  // Unlike a CLOSE, a RESET does not end the waiting of a BOOTSTRAP, so all three signals wait for
  // the package.
  expect(room.told()).toEqual([]);
  await bring(LATER);
  expect(room.told()).toEqual(['BOOTSTRAP', 'RESET', 'signals']);
});

test('a page that has its interaction closed does not wait for a package', async () => {
  const { room, send, page } = await openLesson();
  await send(page(LATE, 1));
  // `bring` is not called in this test, so the close would hang here if it waited for package 5.
  await room.registry.getContainerByName('quiz')!.promisedDestroy();
  expect(await room.views()).toEqual(['room']);
});

test('an interaction that a page has closed before its package came does not open', async () => {
  const { room, send, bring, turn } = await openLesson();
  // Lets the room page close containers by message, which `ask` does below.
  new WindowContainerManager(room.window, room.registry).listen();
  await send(CLOSE, turn(BOOTSTRAP, LATE, 1), stroke(2));
  room.ask('room', 'ContainerManagerEnsureClose', { cbKey: 1, data: { name: 'quiz', type: 1 } });
  await bring(LATE);
  expect(await room.views()).toEqual(['room']);
  // The next opening works, so the close has ended only the one that waited.
  await send(turn(BOOTSTRAP, THERE, 3));
  expect(await room.views()).toEqual(['room', 'quiz']);
});

test.each<[string, (opened: ReturnType<typeof open>) => unknown]>([
  ['has never started', () => {}],
  ['has been closed', ({ send }) => send(BOOTSTRAP, CLOSE)],
  [
    'has lost its view',
    ({ room, send }) => send(BOOTSTRAP).then(() => room.window.destroyBrowserView({ name: 'quiz' })),
  ],
])('the rest of an interaction whose container %s neither delays the next one nor reaches it', async (_, before) => {
  const opened = open();
  const { room, send, watch } = opened;
  await before(opened);
  room.told();
  const { errorSignalHandled } = watch();
  await send(UPDATE, RESET, NORMAL, CLOSE, BOOTSTRAP);
  expect(room.told()).toEqual(['BOOTSTRAP']);
  // The update fails at once and not by a time-out. The RESET and the CLOSE do not reach the error
  // hook.
  expect(errorSignalHandled.mock.calls).toMatchObject([[{ task: 'UPDATE', timeout: false }]]);
});
