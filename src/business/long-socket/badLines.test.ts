// Sends random classes over random bad lines, from the school's live service through the real connection and the real
// router to a page. A failure names the seed of its class; LINE_SEED=<seed> runs that class first.
import { afterAll, expect, test, vi } from 'vitest';
import { PCStageSwitch } from '@/business/room/stage';
import { SignalPlayerManager } from '@/business/signal/SignalPlayerManager';
import { SignalFilter } from '@/business/signal/common/SignalFilter';
import type { SignalRecord } from '@/business/signal/types';
import type MainWindow from '@/common/application/windows/room/MainWindowManager';
import { appState } from '@/data/appState';
import { commonData } from '@/data/commonData';
import { CategoryConsole } from '@/logger';
import { dataCentres, type Fault, type LiveRoom } from '@school/live';
import { LiveWorld } from '@test/support/liveWorld';
import { DRAW, SlidePage, TURN } from '@test/support/slidePage';
import { SocketManager } from './SocketManager';

const SCRIPTS = 1000;
const [NORMAL, NOTE] = [1, 6];
/** The package of this slide never arrives. */
const LOST = 7;
const firstSeed = Number(process.env.LINE_SEED ?? Math.floor(Math.random() * 2 ** 31));

function dice(seed: number) {
  let state = seed;
  const next = () => {
    state = (state + 0x9e3779b9) | 0;
    const mixed = Math.imul(state ^ (state >>> 16), 0x21f0aaad);
    const again = Math.imul(mixed ^ (mixed >>> 15), 0x735a2d97);
    return ((again ^ (again >>> 15)) >>> 0) / 2 ** 32;
  };
  const below = (limit: number) => Math.floor(next() * limit);
  return { below, chance: (share: number) => next() < share, pick: <One>(...all: One[]) => all[below(all.length)] };
}

/** Makes a room window with one page, which gets all signals. */
function roomPage() {
  type Listener = Parameters<MainWindow['onMainMessage']>[0];
  const listeners = new Set<Listener>();
  const got: SignalRecord[] = [];
  const window = {
    onMainMessage: (listener: Listener) => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    send2Page: (_event: string, { data }: { data: SignalRecord }) => got.push(data),
  };
  const sender = { sourceID: 1, sourceContainer: 'browserView' };
  const say = (event: string, data: unknown) => listeners.forEach((listener) => listener(event, data, sender));
  return {
    window: window as unknown as MainWindow,
    say,
    notes: () => got.flatMap(({ sig_id }) => sig_id ?? []),
    messages: () => got.flatMap(({ msg_id }) => msg_id ?? []),
  };
}

const noQualityLog = { init() {}, updateLCSStatus() {}, handleSignal() {}, markConnect() {}, markExitROOM() {} };

/** All classes share this filter, as in the client. They use the same message ids, so leftovers would show. */
const filter = new SignalFilter();

function enter(world: LiveWorld, room: LiveRoom, config: object, openSlides: () => SlidePage) {
  vi.spyOn(commonData, 'getInitData').mockReturnValue({ lcsConfig: [{ ...config }] });
  const page = roomPage();
  const [sockets, router] = [new SocketManager(world, noQualityLog, filter), new SignalPlayerManager(filter)];
  void PCStageSwitch('INIT');
  sockets._bootstrap({ enableSocketChannel6: true, isLIVE: true });
  router._bootstrap({ enableSocketChannel6: true, lessonId: 7, liveRoomId: room.id }, page.window);
  const slides = openSlides();
  for (const cbKey of [NORMAL, NOTE, TURN, DRAW]) page.say('registerEvent', { cbKey });
  void PCStageSwitch('ENTER_ROOM_READY');
  sockets._start();
  const media = setInterval(
    () => page.say('syncMediaTimeStamp', { timeStamp: Date.now() - 1000, createTime: 1 }),
    1000,
  );
  const leave = () => {
    clearInterval(media);
    sockets._stop();
    router._stop();
    slides.leave();
  };
  return { ...page, slides, leave };
}

async function runScript(seed: number): Promise<void> {
  const { below, chance, pick } = dice(seed);
  vi.setSystemTime(1_800_000_000_000);
  const world = new LiveWorld();
  world.latency = pick(1, 30, 300);
  world.requestLatency = () => (chance(0.1) ? below(4000) : below(200));
  const room = world.live.room(70);
  Object.assign(room.history, { pageSize: pick(2, 5, 200), keeps: pick(8, 1000, 1000) });

  // Half of the signals lack the field by which the router recognises repeats. Order must not depend on that field.
  const signal = (sig_no: number, more = {}) => ({ sig_no, ...(chance(0.5) && { trace_id: '' }), ...more });
  const note = () => room.note(signal(NOTE), pick('slides', undefined));
  room.restored = pick([], ['slides']);
  room.renewsEarly = chance(0.5);

  // Versions are not consecutive, so no client can see a gap between two pushes. If pushes name versions, the normal
  // channel therefore gets only faults that a real socket can cause. Otherwise it gets all faults, like channel 6.
  room.pushesVersions = chance(0.5);
  const said: unknown[] = [];
  const push = (sig_no = NORMAL, more = {}) => {
    said.push(said.length + 1);
    room.push(signal(sig_no, { msg_id: said.length, ...more }), { notice: chance(0.3) });
  };

  // The teacher's slides use a channel that keeps their order. The service restores them with `data` as text.
  const isPushed = room.pushesVersions && room.history.keeps > 100 && chance(0.5);
  let taught = { slide: 0, strokes: [] as number[], at: 0 };
  const teach = (sig_no: number, data: object): number => {
    if (isPushed) push(sig_no, { data });
    else room.note(signal(sig_no, { data: JSON.stringify(data) }), 'slides');
    return room.history.lastNoteId;
  };
  const turn = () => {
    const slide = 1 + below(LOST);
    taught = { slide, strokes: [], at: teach(TURN, { tid: slide }) };
  };
  const draw = () => void (taught.slide && taught.strokes.push(teach(DRAW, { stroke: taught.strokes.length })));
  for (let past = pick(0, 0, 12); past > 0; past--) pick<() => unknown>(note, push, turn, draw, draw)();

  // The pupil need not get the signals of channel 6 that are older than the state that the service has returned.
  let owedAfter = 0;
  const share = pick(0.05, 0.2, 0.5);
  const kinds = (text: string): Fault[] =>
    room.pushesVersions && /^\{"sig_no":5000[136]\b/.test(text)
      ? ['repeat', 'cut']
      : ['drop', 'drop', 'repeat', 'swap', 'swap', { delayMs: below(6000) }, 'cut'];
  room.faults.frame = (text) => (chance(share) ? pick(...kinds(text)) : undefined);
  room.faults.refusals = pick(0, 0, 0, 2);
  let isHealed = false;
  let hasState = false;
  room.faults.request = (endpoint) => {
    if (!isHealed && chance(share)) return true;
    if (endpoint === 'restore') [owedAfter, hasState] = [room.history.lastNoteId, true];
    return false;
  };

  const terms = {
    pingInterval: 2000,
    checkInterval: 7000,
    ackSyncInterval: 4000,
    ackNoteSyncInterval: 2000,
    notePingInterval: pick(0, 3000),
    notePongTimeout: pick(0, 5000, 9000),
    scsNoteInterval: pick(700, 5000),
    waitNotetime: pick(0, 500, 2000),
    atsTimerInterval: 5000,
    ...(chance(0.2) && { signAvailableTime: Date.now() + 8000 + below(5000) }),
  };
  const packages = new Map<unknown, Promise<void>>();
  const wait = (ms: number) => new Promise<void>((done) => setTimeout(done, ms));
  packages.set(LOST, new Promise(() => {}));
  const fetch = (tid: unknown) => {
    if (!packages.has(tid)) packages.set(tid, chance(0.5) ? Promise.resolve() : wait(below(8000)));
    return packages.get(tid);
  };
  const pupil = enter(
    world,
    room,
    room.config(5, terms),
    () => new SlidePage(filter, fetch, () => (chance(0.2) ? wait(below(2000)) : Promise.resolve())),
  );

  const accidents = [
    () => room.cut(),
    () => (room.faults.refusals = below(4)),
    () => room.expire(),
    () => (world.swallows = chance(0.5)),
    () => (world.slept += 10_000),
    () => (room.centre = pick('TX', 'ALI')),
    () => (room.faults.deadHost = pick(undefined, ...Object.values(dataCentres))),
    () => room.sendRaw(pick('{"sig_no":50005,"err_no":2}', '{', 'null', '{"sig_no":60004,"msg_list":[7]}')),
  ];
  for (let step = pick(5, 50, 50); step > 0; step--) {
    (chance(0.12) ? pick(...accidents) : pick<() => unknown>(note, push, turn, draw, draw))();
    if (chance(0.5)) await vi.advanceTimersByTimeAsync(below(1500));
  }

  isHealed = true;
  world.swallows = false;
  Object.assign(room.faults, { frame: undefined, refusals: 0, deadHost: undefined });
  world.requestLatency = () => 10;
  await vi.advanceTimersByTimeAsync(25_000);
  // A room that never got its state notices only at the next signal of channel 6 that earlier ones are missing.
  if (!hasState) note();
  await vi.advanceTimersByTimeAsync(20_000);
  pupil.leave();

  const notes = pupil.notes();
  const owed = Array.from({ length: room.history.lastNoteId - owedAfter }, (_, index) => owedAfter + index + 1);
  const messages = pupil.messages();
  const { slide, strokes } = pupil.slides;
  const isOwed = taught.slide % LOST > 0 && (isPushed || taught.at > owedAfter || room.restored.length > 0);
  expect(
    {
      notes: notes.filter((id) => id > owedAfter),
      outOfOrder: notes.filter((id, index) => id <= notes[index - 1]),
      lost: room.history.held.filter(({ msg_id }) => !messages.includes(msg_id as string)).length,
      doubled: messages.length - new Set(messages).size,
      // An older message must not come after a newer one, which may have replaced it.
      overtaken: room.pushesVersions
        ? messages.filter((id, index) => index > 0 && said.indexOf(id) < said.indexOf(messages[index - 1])).length
        : 0,
      slide: isOwed ? [slide, strokes] : [],
      timers: vi.getTimerCount(),
    },
    `script with LINE_SEED=${seed}`,
  ).toEqual({
    notes: owed,
    outOfOrder: [],
    lost: 0,
    doubled: 0,
    overtaken: 0,
    slide: isOwed ? [taught.slide, taught.strokes.map((_, index) => index)] : [],
    timers: 0,
  });
}

afterAll(() => void vi.useRealTimers());

test(`${SCRIPTS} bad lines from the seed ${firstSeed} lose nothing, and end on the teacher's slide`, async () => {
  // Spies would keep a million calls in memory.
  for (const level of ['debug', 'info', 'warn', 'error'] as const) CategoryConsole.prototype[level] = () => {};
  appState._bootstrap();
  commonData.setLiveRoomId(70);
  vi.useFakeTimers();
  for (let script = 0; script < SCRIPTS; script++) await runScript(firstSeed + script);
}, 120_000);
