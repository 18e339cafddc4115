import { expect, test, vi } from 'vitest';
import { v2MonitorManage } from '@/common/monitor';
import { ContainerRoom, packageFolder, settle } from '@test/support/containers';
import type { SignalRecord } from '../types';
import { AIContainerSignalManager, type BaseContainerSignalManager, ContainerSignalManager, type SignalHook } from '.';

vi.mock('@/common/application/windows/pageScripts', () => ({ pageScripts: () => ({}) }));

const [NORMAL, UPDATE, RESET, BOOTSTRAP, CLOSE] = [10, 11, 12, 13, 14];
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
  for (const description of descriptions) room.registry.addContainer(description);
  manager.registerContainer(descriptions);
  const send = (...signals: (number | SignalRecord)[]) => {
    manager.handleSignalsWithFilter(signals.map((one) => (typeof one === 'number' ? { sig_no: one } : one)));
    return settle();
  };
  const watch = () => {
    const hook = { afterSignalHandled: vi.fn(), errorSignalHandled: vi.fn() };
    manager.addHooks({ ...hook, beforeSignalHandled: (_record, next) => next() });
    return hook;
  };
  return { room, manager, send, watch, rootPath: descriptions[0].rootPath };
}

test('each type of signal is its operation of the container, with its parameters and its steps in the log', async () => {
  const { room, send, rootPath } = open();
  const steps = vi.spyOn(v2MonitorManage, 'signLogUpload');
  const opening = { sig_no: BOOTSTRAP, trace_id: 't', smt: 1, data: { tid: 5, interactId: 6, other: 1 } };
  const turning = { sig_no: UPDATE, sourceType: 'overlaid', data: { page: 2 } };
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
  expect(update).toEqual({ ...turning, ...common, signoData: turning, tracePoint: {}, resourceSplit: 1, isAIClass: 0 });
  expect(await room.views()).toEqual(['room']);
  expect(steps.mock.calls.map(([, step]) => step).filter((step) => step !== 2)).toEqual([8, 9, 8, 9, 8, 9, 8, 9, 8, 9]);
});

test('a restored signal, whose data is JSON text, tells its page the same, and the text as it is', async () => {
  const { room, send } = open();
  const signal = { sig_no: BOOTSTRAP, data: '{"tid":5,"interactId":6}' };
  await send(signal);
  const pageInfo = { ...signal, tid: 5, interactId: 6 };
  expect(room.calls[0].value).toMatchObject({ interactId: 6, signoData: signal, pageInfo });
});

test('a number belongs to the last who claims it, and a broken file costs only its own container', async () => {
  const packages = { first: { 1: 3, 2: 3 }, broken: '{', odd: '{"signalNo":7}', last: { 2: 3, 3: 1, 4: 4, 5: 4 } };
  const { room, manager, send } = open(packages);
  await send(2);
  expect(room.calls).toMatchObject([{ name: 'last', call: 'BOOTSTRAP' }]);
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
  const { afterSignalHandled } = watch();
  manager.addHooks(hook);
  await send(BOOTSTRAP);
  await settle(10);
  expect(room.told()).toEqual(told);
  expect(afterSignalHandled).toHaveBeenCalledTimes(told.length);
});

test.each([
  ['live', ContainerSignalManager, 4],
  ['AI', AIContainerSignalManager, 2],
])('a container of a %s room has its retries once', async (_, Manager, tries) => {
  const { room, send, watch } = open(undefined, Manager);
  await send(BOOTSTRAP);
  const { afterSignalHandled, errorSignalHandled } = watch();
  room.silent.add('UPDATE');
  for (const expected of [tries, 1]) {
    room.told();
    await send(UPDATE);
    await settle(100_000);
    expect(room.told()).toHaveLength(expected);
  }
  expect(errorSignalHandled).toHaveBeenCalledTimes(tries + 1);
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
  expect(room.told()).toEqual(['BOOTSTRAP', 'UPDATE', 'RESET']);
  expect(errorSignalHandled.mock.calls).toMatchObject([[{ task: 'UPDATE' }], [{ task: 'LOAD' }]]);
});

test('a reset that is not answered holds its batch for its time and no longer', async () => {
  const { room, send, watch } = open();
  const { afterSignalHandled, errorSignalHandled } = watch();
  room.silent.add('RESET');
  await send(BOOTSTRAP, RESET, CLOSE);
  await settle(15_000);
  expect(room.told()).toEqual(['BOOTSTRAP', 'RESET', 'DESTROY']);
  expect(afterSignalHandled.mock.calls[1]).toMatchObject([{ failure: { task: 'RESET' } }]);
  expect(errorSignalHandled).not.toHaveBeenCalled();
});

test('a closed interaction that hangs is taken off the screen, and leaves that of the next one', async () => {
  const { room, send } = open();
  room.silent.add('DESTROY');
  await send(BOOTSTRAP, CLOSE);
  await settle(14_999);
  expect(await room.views()).toContain('quiz');
  await settle(1);
  expect(await room.views()).toEqual(['room']);

  await send(BOOTSTRAP, CLOSE);
  await send(BOOTSTRAP);
  await settle(15_000);
  expect([room.told().at(-1), await room.views()]).toEqual(['BOOTSTRAP', ['room', 'quiz']]);
});

const numbered = (sig_no: number, n: number, more = {}) => ({ sig_no, n, ...more });

/** The numbers of the updates and signals that the pages have got, in order. */
const numbersIn = ({ calls }: ContainerRoom) =>
  calls.flatMap(({ value }) => [value].flat().flatMap((one) => (one as { n?: number } | undefined)?.n ?? []));

test('the signals of a container keep their order across batches, and wait for no other container', async () => {
  const { room, send } = open({ slides: everyType, quiz: { 1: 3, 2: 1 } });
  await send(BOOTSTRAP, 1);
  void send(numbered(UPDATE, 1), numbered(UPDATE, 2));
  void send(numbered(NORMAL, 3), numbered(UPDATE, 4));
  await send(numbered(UPDATE, 5));
  expect(numbersIn(room)).toEqual([1, 2, 3, 4, 5]);

  room.told();
  room.silent.add('RESET');
  await send(RESET, numbered(2, 6));
  await send(numbered(2, 7));
  expect(numbersIn(room)).toEqual([6, 7]);
  await settle(15_000);
  expect(numbersIn(room)).toEqual([6, 7]);
});

test('only a signal that waits for its package is overtaken, and what was left meanwhile does not come back', async () => {
  const { room, manager, send } = open();
  const held: (() => void)[] = [];
  manager.addHooks({
    beforeSignalHandled: async ({ signal }, next) => {
      if (signal.waits) await new Promise<void>((goOn) => held.push(goOn));
      next();
    },
  });
  await send(BOOTSTRAP, numbered(UPDATE, 1, { waits: 1 }), numbered(UPDATE, 2));
  await send(numbered(UPDATE, 3));
  held[0]();
  await settle();
  expect(numbersIn(room)).toEqual([2, 3, 1]);

  const page = (tid: number, n: number, waits = 1) => numbered(UPDATE, n, { data: { tid }, waits });
  /** Each of these packages is there when all signals have come, the last one first. */
  const settled = async (...signals: SignalRecord[]) => {
    held.length = room.calls.length = 0;
    for (const signal of signals) await send(signal);
    for (const goOn of held.splice(0).reverse()) goOn();
    await settle();
    return numbersIn(room);
  };
  expect(await settled(page(5, 1), page(6, 2))).toEqual([2]);
  expect(await settled(page(5, 1), numbered(NORMAL, 2), page(5, 3, 0))).toEqual([2, 3, 1]);
  expect(await settled(page(5, 1), { sig_no: RESET }, numbered(UPDATE, 2))).toEqual([2]);
  held.length = 0;

  await send(CLOSE, { sig_no: BOOTSTRAP, waits: 1 });
  await send(CLOSE);
  await send({ sig_no: BOOTSTRAP, waits: 1 });
  held[0]();
  await settle();
  expect(await room.views()).toEqual(['room']);
  await send(RESET);
  held[1]();
  await settle();
  expect(await room.views()).toContain('quiz');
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
  expect(errorSignalHandled.mock.calls).toMatchObject([[{ task: 'UPDATE', timeout: false }]]);
});
