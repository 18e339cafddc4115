/*
 * Runs `LongLiveSocket` against a simulated service and checks when it reconnects, pulls over
 * HTTP, changes the data centre and releases signals. `setUp` joins a `LiveWorld`, a room and a
 * client; `connected` also opens the connection. Tests steer the service through `room.faults` and
 * the world's latencies, move the fake clock with `pass`, and then compare what the listener got
 * with what the room and the world recorded. Faults that concern the first attempt must be set
 * between `setUp` and `connect`.
 */
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { dataCentres, type Terms } from '@school/live';
import { LiveWorld } from '@test/support/liveWorld';
import type { Fields, MessageOptions, SocketParameters } from './declare';
import { LongLiveSocket } from './LongLiveSocket';

// This limit counts real time. Fake minutes pass quickly, but the test that leaves the room at
// many moments sets up 124 clients in one run.
vi.setConfig({ testTimeout: 30_000 });

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'log').mockImplementation(() => {});
});
afterEach(() => void vi.useRealTimers());

/**
 * The async form lets promises settle between timers. With the plain one, a timer that is set
 * after an awaited request would not be there yet when the clock moves on.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);

/**
 * `terms` changes what the service prescribes, `more` what the page passes to the client. `more`
 * is spread last and so wins: with an `onMsg` of its own, a test leaves `batches` empty, and
 * `notes` and `messages` return nothing.
 */
function setUp(terms: Terms = {}, more: Partial<SocketParameters> = {}) {
  const world = new LiveWorld();
  const room = world.live.room(70);
  const scsConfig = room.config(5, terms);
  const batches: [Fields[], MessageOptions][] = [];
  const told = { onConnectFail: vi.fn(), onConnectClose: vi.fn(), onError: vi.fn() };
  const ids = { connectID: 'c', regCacheID: 'r', uid: '5', lessonId: '7', liveRoomId: 70, streamId: 'media' };
  const client = new LongLiveSocket(
    { ...ids, scsConfig, enableChannel6: true, onMsg: (...batch) => batches.push(batch), ...told, ...more },
    world,
  );
  const leave = () => {
    client.disconnect();
    client.exitRoom();
  };
  // Also runs when an expectation fails, so no client goes on into the next test. A test that
  // leaves by itself therefore leaves twice.
  onTestFinished(leave);
  const on = (channel: string) => batches.filter(([, options]) => options.channel === channel).map(([list]) => list);
  return {
    ...{ world, room, client, batches, told, leave },
    token: scsConfig.longConnSign.connSign,
    schemes: () => room.attempts.map(({ scheme }) => scheme),
    heard: (kind: unknown) =>
      room.heard.filter(({ via, message }) => via === kind || message.sig_no === kind).map(({ message }) => message),
    // Keeps the batches apart, because on channel 6 it matters which signals are released
    // together. `messages` flattens them, as only the order counts there.
    notes: () => on('NOTE').map((list) => list.map(({ sig_id }) => sig_id)),
    messages: () => on('NORMAL').flatMap((list) => list.map(({ sig_no }) => sig_no)),
  };
}

async function connected(terms?: Terms, more?: Partial<SocketParameters>) {
  const made = setUp(terms, more);
  made.client.connect();
  await pass(10);
  return made;
}

describe('the connection', () => {
  // Without the ping test, the cut is the first failure and the two refusals are the second and
  // third, so the pull comes at 7000 ms. With it, the cut counts twice and the first refusal is
  // already the third failure: one pause of 3000 ms less, 4000 ms.
  test.each([
    { notePingInterval: 0, pullsAfter: 7000 },
    // With the second ping test, the break counts as two failures.
    { notePingInterval: 3000, pullsAfter: 4000 },
  ])('pulls over HTTP at the third failure, after $pullsAfter ms', async ({ notePingInterval, pullsAfter }) => {
    const { room, world, schemes, token, messages, client } = await connected({ notePingInterval });
    const version = room.history.version;
    room.faults.refusals = 2;
    room.cut();
    // With one message a page, two messages need two pulls. The second must name the version that
    // the first has brought, `version + 1`.
    room.history.pageSize = 1;
    for (const sig_no of [1, 2]) room.push({ sig_no });
    await pass(2000);
    // A call of `connect` during the pause must neither add an attempt nor shift the next one. The
    // list of exactly four attempts below would show it.
    client.connect();
    await pass(pullsAfter - 2020);
    expect(messages()).toEqual([]);
    await pass(40);
    expect([room.pupils, messages()]).toEqual([[], [1, 2]]);
    await pass(10_000 - pullsAfter);
    // The messages are still [1, 2] after the socket is back, so what HTTP has brought is not
    // given to the listener a second time.
    expect([schemes(), room.pupils, messages()]).toEqual([['wss', 'wss', 'wss', 'wss'], [5], [1, 2]]);
    expect(world.posts.filter(({ url }) => url === 'https://lcs-tx.korvani.test/elive/pull')).toMatchObject([
      { body: `secsign=${token}&cur_ver_id=${version}` },
      { body: `secsign=${token}&cur_ver_id=${version + 1}` },
    ]);
  });

  test.each([
    [dataCentres.TX, ['teacher']],
    ['127.0.0.1', ['neighbour']],
  ])('at %s, where a neighbour answers at the plain port, the %s is heard', async (host, heard) => {
    const world = new LiveWorld();
    const room = world.live.room(70);
    room.faults.neighbour = { sig_no: 'neighbour' };
    room.push({ sig_no: 'teacher' });
    // The first signals come over HTTP, later ones from the socket.
    room.faults.refusals = 3;
    const config = JSON.stringify(room.config(5, { atsTimerInterval: 0 }));
    const record = config.replaceAll('https:', 'http:').replaceAll(dataCentres.TX, host);
    const got = new Set<unknown>();
    const onMsg = (records: Fields[]) => records.forEach(({ sig_no }) => got.add(sig_no));
    const scsConfig = JSON.parse(record) as SocketParameters['scsConfig'];
    const client = new LongLiveSocket({ connectID: 'c', enableChannel6: true, scsConfig, onMsg }, world);
    onTestFinished(() => {
      client.disconnect();
      client.exitRoom();
    });
    client.connect();
    // By now three refusals have led to a pull over HTTP. In the next 2000 ms the fourth attempt
    // is accepted, so the push after that tests the address of the socket too.
    await pass(8000);
    expect([...got]).toEqual(heard);
    await pass(2000);
    room.push({ sig_no: 'teacher' });
    await pass(10);
    expect([[...got], room.attempts.at(-1)?.accepted]).toEqual([heard, true]);
  });

  test('pings when it has sent nothing, and pulls regularly', async () => {
    const { room } = await connected({ pingInterval: 2000, ackSyncInterval: 5000 });
    await pass(5000);
    const pull = (cur_ver_id: number) => ({ sig_no: 50002, data: { cur_ver_id } });
    // The whole list is compared, so an extra frame fails as well. Nothing is stored at first,
    // hence version 1; pings follow at about 2000 and 4000 ms, and the pull at 5000 ms names the
    // version that the first reply brought.
    const expected = [pull(1), { ping: true }, { ping: true }, pull(room.history.version)];
    expect(room.heard.map(({ message }) => message)).toEqual(expected);
  });

  test.each([
    { by: 'the watchdog', terms: { notePongTimeout: 4000 }, backAt: 5500 },
    { by: 'the link test', terms: { checkInterval: 4000 }, backAt: 9002 },
    { by: 'the link test of channel 6', terms: { checkNoteInterval: 4000 }, backAt: 9002 },
  ])('is begun anew after a silence by $by', async ({ terms, backAt }) => {
    const { room } = await connected(terms);
    room.sendRaw('#9#');
    // The line stays open but carries nothing, so no close event tells the client. It has to find
    // out by the one check that the row turns on.
    room.faults.frame = () => 'drop';
    // The looks 20 ms before and at `backAt` pin the moment: an attempt that comes too early fails
    // the first, one that comes too late the second.
    await pass(backAt - 20);
    expect(room.attempts).toHaveLength(1);
    await pass(20);
    expect(room.attempts).toHaveLength(2);
  });

  test('a clock that is set changes nothing, and a line that has died in the sleep is noticed at once', async () => {
    const { room, world } = await connected({ pingInterval: 2000, notePongTimeout: 15_000 });
    for (const hours of [3, -5]) {
      // This moves `Date` but not the timers. A client that measured silence with the wall clock
      // would see three hours without an answer, or a negative time.
      vi.setSystemTime(Date.now() + hours * 3_600_000);
      await pass(30_000);
    }
    expect(room.attempts).toHaveLength(1);

    room.faults.frame = () => 'drop';
    // The clock goes back five minutes just as the line dies. The silence must still be noticed
    // after about 15 seconds, not after five minutes more.
    vi.setSystemTime(Date.now() - 300_000);
    await pass(18_000);
    expect(room.attempts).toHaveLength(2);

    // Frames are still dropped on the second socket. Awake, the client would wait for the 15
    // seconds of the timeout; ten minutes of sleep make it give up within 1600 ms.
    world.slept = 600_000;
    await pass(1600);
    expect(room.attempts).toHaveLength(3);
  });

  test.each([
    { enablePongCheck: true, endsAfter: 2000 },
    { enablePongCheck: false, endsAfter: 10_000 },
  ])('a socket that hangs costs $endsAfter ms', async ({ enablePongCheck, endsAfter }) => {
    const { world, client, room } = setUp({ notePongTimeout: 2000 }, { enablePongCheck });
    world.swallows = true;
    client.connect();
    // Only the first attempt hangs, and it never reaches the room. It ends after 2000 ms with the
    // pong check and after 10,000 without; the pause of 3000 ms follows. So the first row sees no
    // attempt at 4990 ms and a pupil at 5010.
    world.swallows = false;
    await pass(endsAfter + 2990);
    expect(room.attempts).toEqual([]);
    await pass(20);
    expect(room.pupils).toEqual([5]);
  });

  // In JavaScript the text '0' is truthy while the number 0 is not, so a plain truth test would
  // turn the checks on. Equal counts of attempts, frames and requests show that both are read
  // alike.
  test('a check that the service has turned off stays off if the 0 is written as text', async () => {
    const doneIn30s = async (off: unknown) => {
      const terms = { notePingInterval: off, notePongTimeout: off, atsTimerInterval: off } as Terms;
      const { room, world } = await connected(terms);
      await pass(30_000);
      return [room.attempts.length, room.heard.length, world.posts.length];
    };
    expect(await doneIn30s('0')).toEqual(await doneIn30s(0));
  });

  test('signals come over HTTP while all sockets hang', async () => {
    const { world, client, room, notes, messages } = setUp();
    world.swallows = true;
    client.connect();
    await pass(10_000);
    // Signals come both during an attempt and between two attempts.
    for (const wait of [1500, 5000]) {
      await pass(wait);
      room.note({});
      await pass(1100);
    }
    // Two batches, not one: the first signal did not wait for the second, although no socket had
    // opened.
    expect(notes()).toEqual([[1], [2]]);
    room.push({ sig_no: 1 });
    await pass(15_000);
    expect(messages()).toEqual([1]);
  });

  test('the socket ends if the server reports a bad state, not if it reports a good one', async () => {
    const { room } = await connected();
    room.sendRaw('{"sig_no":50005,"err_no":0}');
    await pass(5000);
    expect(room.attempts).toHaveLength(1);
    room.sendRaw('{"sig_no":50005,"err_no":3}');
    // 3100 ms cover the usual pause of 3000 ms and the new connection.
    await pass(3100);
    expect([room.attempts.length, room.pupils]).toEqual([2, [5]]);
  });

  // With an `atsTimerInterval` of 0 no address refresh brings a new token, so the client has to
  // give up for good and keep no timer. Without refusals the token expires on an open socket, with
  // 99 between failed attempts.
  test.each([0, 99])('an expired token is told once and ends the attempts (%i refusals)', async (refusals) => {
    const { room, client, told } = setUp({ signAvailableTime: Date.now() + 4500, atsTimerInterval: 0 });
    room.faults.refusals = refusals;
    client.connect();
    await pass(7000);
    expect([told.onConnectFail.mock.calls, room.pupils, vi.getTimerCount()]).toEqual([[[1]], [], 0]);
  });

  const { TX, ALI } = dataCentres;
  type Made = ReturnType<typeof setUp>;

  // `Object.assign` returns the room itself, so one expression makes ALI the present centre and
  // kills the host TX, which the client still has from its settings.
  const isDown = ({ room }: Made) => (Object.assign(room, { centre: 'ALI' }).faults.deadHost = TX);
  /** A gateway accepts every socket, and closes it when the service does not answer. */
  const isBehindGateway = ({ room }: Made) => {
    room.centre = 'ALI';
    // Looks at the latest attempt, so frames pass again as soon as the client has gone to another
    // host.
    room.faults.frame = () => (room.attempts.at(-1)?.host === TX ? 'cut' : undefined);
  };
  /** Sockets hang until the client has asked for the present address. */
  const hangs = ({ room, world }: Made) => {
    [world.swallows, room.centre] = [true, 'ALI'];
    room.faults.request = (endpoint) => {
      if (endpoint === 'address') world.swallows = false;
      return false;
    };
  };
  /** The machine has just woken up, and its first request fails. */
  const isWaking = ({ room }: Made) => (room.faults.request = vi.fn(() => false).mockReturnValueOnce(true));

  // The regular refresh is 300 seconds away, so the client must ask for the address on its own. A
  // token that has visibly expired makes it ask at once, within 600 ms; if that request fails, one
  // pause of 3000 ms is added, 3600. With 1e6 ms left the token looks valid, and only failures can
  // tell the client that something is wrong.
  test.each([
    ['a token that has expired', -1000, () => {}, 600],
    ['an expired token and a network on its way up', -1000, isWaking, 3600],
    ['a token that was withdrawn', 1e6, ({ room }: Made) => room.expire(), 9100],
    ['a data centre that is down', 1e6, isDown, 6600],
    ['a data centre that does not answer', 1e6, hangs, 10_600],
    ['a data centre that closes each socket at once', 1e6, isBehindGateway, 9600],
  ])('%s keeps a pupil out only until the next address refresh', async (_, validFor, fail, within) => {
    const made = setUp({ signAvailableTime: Date.now() + validFor, atsTimerInterval: 300_000 });
    fail(made);
    made.client.connect();
    made.room.push({ sig_no: 1 });
    await pass(within);
    expect([made.room.pupils, new Set(made.messages())]).toEqual([[5], new Set([1])]);
  });

  test('asks for another data centre again and again, ever more rarely, until a socket has answered', async () => {
    const made = setUp({ atsTimerInterval: 300_000 });
    const { room, client, world } = made;
    isDown(made);
    const asked: number[] = [];
    let isAddressLost = true;
    room.faults.request = (endpoint) => {
      if (endpoint === 'address') asked.push(world.clock.uptime());
      return endpoint === 'address' && isAddressLost;
    };
    client.connect();
    await pass(60_000);
    const pauses = asked.slice(1).map((time, index) => time - asked[index]);
    // Asking at each pause of 3000 ms would make about twenty requests in this minute. Fewer than
    // six need far longer pauses, and more than two show that the client does not give up.
    expect(pauses.length).toBeGreaterThan(2);
    expect(pauses.length).toBeLessThan(6);
    isAddressLost = false;
    // The last pause can take this long.
    await pass(75_000);
    expect(room.pupils).toEqual([5]);
    // Empties the array in place, because the request hook goes on writing to this same one.
    asked.length = 0;
    await pass(250_000);
    // Once a socket has answered, the retries must end. At most the one regular refresh can fall
    // into these 250 seconds.
    expect(asked.length).toBeLessThan(2);
  });

  // The refresh at 5000 ms comes before the token ends at 7500. If the service renews early, the
  // socket is changed then, without a failure or a gap. Otherwise the client is told once of the
  // expiry and has to be back within 600 ms.
  test.each([
    { renewsEarly: true, failures: [], silence: 10 },
    { renewsEarly: false, failures: [[1]], silence: 600 },
  ])('a token that expires in class costs $silence ms', async ({ renewsEarly, failures, silence }) => {
    const delays: number[] = [];
    const onMsg = (records: Fields[]) => {
      for (const { time_produce } of records) delays.push(Date.now() - Number(time_produce));
    };
    const terms = { signAvailableTime: Date.now() + 7500, atsTimerInterval: 5000 };
    const { room, told } = await connected(terms, { onMsg });
    room.renewsEarly = renewsEarly;
    for (let count = 0; count < 1000; count++) {
      room.push({});
      await pass(10);
    }
    expect([told.onConnectFail.mock.calls, room.attempts.length, room.pupils]).toEqual([failures, 2, [5]]);
    // Fewer than 1000 would mean that a signal was lost in the change. The delay runs from the
    // moment of the push to the listener, so it also covers signals that had to be fetched
    // afterwards.
    expect(delays.length).toBeGreaterThanOrEqual(1000);
    expect(Math.max(...delays)).toBeLessThanOrEqual(silence);
  });

  test('changes to the data centre that the address refresh names, with the version last read there', async () => {
    const { room, world, heard, token } = await connected({ atsTimerInterval: 5000 });
    // The first refresh names the centre that is in use already, and that must not cost a
    // reconnect.
    await pass(5000);
    expect(room.attempts).toHaveLength(1);
    const fields = `"lcsversion":7,"protoVersion":1,"token":"${token}","lessonid":7,"os":"pcstu","uid":5`;
    // Compared as text, so the order of the fields counts too, and that the lesson and the user go
    // out as numbers although the client was given '7' and '5'.
    expect(world.posts[0].body).toBe(`{"cmdno":2,"product":"korvani",${fields},"liveRoomId":70,"streamid":"media"}`);
    const { version } = room.history;
    for (const centre of ['ALI', 'TX'] as const) {
      room.centre = centre;
      await pass(5600);
    }
    expect(room.attempts.map(({ host }) => host)).toEqual([TX, ALI, TX]);
    // Versions are kept for each centre. TX starts at 1, ALI knows nothing of it and also starts
    // at 1, and back at TX the client goes on from the version stored under `c_TX`.
    expect(heard(50002).map(({ data }) => data)).toEqual([1, 1, version].map((cur_ver_id) => ({ cur_ver_id })));
    expect(world.stored.get('c_TX')).toBe(version);
  });

  test('leaves nothing behind, whenever the room is left', async () => {
    // The room is left in every state: recovery, connecting, open, a change of the data centre, a silence, HTTP.
    for (let moment = 0; moment < 16_000; moment += 130) {
      const { world, room, client, leave, batches, told } = setUp({ atsTimerInterval: 2000, notePongTimeout: 2000 });
      world.latency = 100;
      // A request lasts longer than the step of 130 ms, so some round leaves while one is under
      // way.
      world.requestLatency = () => 400;
      room.centre = 'ALI';
      const teacher = setInterval(() => [room.note({}), room.push({})], 300);
      const accidents = [
        setTimeout(() => (room.faults.frame = () => 'drop'), 4500),
        setTimeout(() => (room.faults.refusals = 9), 6000),
      ];
      client.connect();
      client.startRecoverLogic();
      await pass(moment);
      leave();
      // The test's own timers run on the same fake clock and would be counted below as if the
      // client had left them.
      for (const timer of [teacher, ...accidents]) clearTimeout(timer);
      const counts = () =>
        [batches, room.heard, room.attempts, world.posts, told.onError.mock.calls].map((all) => all.length);
      const before = counts();
      expect([vi.getTimerCount(), room.pupils], `left at ${moment}`).toEqual([0, []]);
      // An answer that was still on its way when the room was left arrives in this time. It must
      // reach neither the listener nor `onError`.
      await pass(10_000);
      expect(counts()).toEqual(before);
    }
  });
});

describe('the normal channel', () => {
  test('brings signals by pushes, notices and pages, with one write of the store for many signals', async () => {
    const { room, world, messages, leave } = await connected({}, { needSave2Reg: true });
    const numbers = Array.from({ length: 1000 }, (_, index) => index);
    // Signal 500 is only announced, so the client has to fetch it while the later pushes keep
    // coming.
    for (const sig_no of numbers) room.push({ sig_no }, { notice: sig_no === 500 });
    await pass(1500);
    expect(new Set(messages())).toEqual(new Set(numbers));
    expect([world.storeWrites, world.stored.get('c_TX'), world.registered]).toEqual([1, room.history.version, {}]);
    room.push({});
    await pass(5);
    // The last push is 5 ms old, too new for the delayed write. Leaving must store it at once and,
    // with `needSave2Reg`, also write it to the registry, which was untouched until now.
    leave();
    await pass(0);
    expect(world.stored.get('c_TX')).toBe(room.history.version);
    expect(world.registered).toEqual({ r_TX: { value: room.history.version, type: 'REG_QWORD' } });
  });

  test('a push that comes before the first reply neither skips missed messages nor overtakes them', async () => {
    const { room, messages } = await connected();
    room.cut();
    room.push({ sig_no: 1 });
    const off = room.onJoin(() => {
      // Must come first. The cut leads to another join, and a hook that was still there would push
      // and cut again each time.
      off();
      room.push({ sig_no: 2 });
      room.cut();
    });
    await pass(10_000);
    expect(messages()).toEqual([1, 2]);
  });

  test('new messages wait for all pages of the missed ones, but not for a service that hangs', async () => {
    const { room, messages } = await connected();
    room.history.pageSize = 1;
    // Delays the pages by 2000 ms each. Message 4 comes as a push long before the pages with 1 to
    // 3 and has to wait for them.
    room.faults.frame = (text) => (text.includes('50003') ? { delayMs: 2000 } : undefined);
    for (const sig_no of [1, 2, 3, 4]) room.push({ sig_no }, { notice: sig_no < 4 });
    await pass(10_000);
    expect([...new Set(messages())]).toEqual([1, 2, 3, 4]);

    room.faults.frame = (text) => (text.includes('50003') ? 'drop' : undefined);
    room.push({}, { notice: true });
    room.push({ sig_no: 5 });
    // Now no page arrives at all. Message 5 is held back for 5000 ms, so it is missing at 4990 and
    // there at 5010; otherwise one lost reply would silence the channel.
    await pass(4990);
    expect(messages()).not.toContain(5);
    await pass(20);
    expect(messages()).toContain(5);
  });

  test('a service that always says that it has more is asked no more often than usual', async () => {
    const { room, client, heard } = setUp({ ackSyncInterval: 5000 });
    const endless = { sig_no: 50003 as const, cur_ver_id: 7, msg_list: [], has_more: true };
    vi.spyOn(room.history, 'messagesAfter').mockReturnValue(endless);
    client.connect();
    await pass(9000);
    // The first reply moves the version from 1 to 7, which is worth one more pull at once. The
    // reply to that one brings no progress, so the next pull waits for the regular 5000 ms in
    // spite of `has_more`.
    expect(heard(50002).map(({ data }) => data)).toEqual([1, 7, 7].map((cur_ver_id) => ({ cur_ver_id })));
  });

  test('frames of any shape, and a listener that throws, do no harm', async () => {
    const got: unknown[] = [];
    const onMsg = (records: Fields[]) => {
      got.push(...records.map(({ sig_no }) => sig_no));
      if (records.length > 0) throw new Error('a fault of the listener');
    };
    const { room, world } = await connected({}, { onMsg });
    const values = [null, 1, -1, 1.5, 'x', '', true, [], {}, [null, 1, 'x', '{', []]];
    for (const value of values) {
      room.sendRaw(typeof value === 'string' ? value : JSON.stringify(value));
      for (const sig_no of [50003, 50006, 60004]) room.sendRaw(JSON.stringify({ sig_no, msg_list: value }));
      // 1 is left out because it would be a valid signal and reach the listener. For the same
      // reason the next frame skips numbers: they would be valid versions and move the stored one.
      if (value === 1) continue;
      room.sendRaw(JSON.stringify({ sig_no: 60005, signal_id: value, msg_data: '{}', streamid: room.channelId }));
      if (typeof value !== 'number') room.sendRaw(JSON.stringify({ sig_no: 50006, cur_ver_id: value }));
    }
    // Entries of the list may be JSON text or records; both have to be read.
    room.sendRaw(JSON.stringify({ sig_no: 50006, msg_list: ['{"sig_no":1}', { sig_no: 2 }] }));
    await pass(1100);
    expect(world.stored.get('c_TX')).toBe(room.history.version);
    room.note({ sig_no: 3 });
    room.push({ sig_no: 4 });
    await pass(10);
    // The listener threw at each of these batches, yet the next one still came, and over the same
    // socket.
    expect([got, room.attempts.length]).toEqual([[1, 2, 3, 4], 1]);
  });
});

describe('channel 6', () => {
  // `msg_data` is JSON text whose `data` is JSON text again. The listener must get `{ page: 1 }`,
  // so both layers have to be parsed.
  const item = (signal_id: number) => ({ signal_id, msg_data: '{"data":"{\\"page\\":1}"}' });
  const one = (id: number, more = {}) => ({ sig_no: 60005, ...item(id), streamid: 'notes-70', ...more });
  const batch = (ids: number[], has_more = false) => ({ sig_no: 60004, msg_list: ids.map(item), has_more });

  // Each row starts after signal 10. In the first, 12 waits and the client asks for what follows
  // 10; 11 closes the gap and both are released together. A page with `has_more` holds its signals
  // back until the next frame. In the sixth, the complete page lacks 11 and 12, so they are given
  // up. In the last, 11 and 12 cannot be read but still count as received, so 13 leaves no gap.
  test.each([
    { frames: [one(12), one(11), one(13)], released: [[11, 12], [13]], pulls: [10] },
    { frames: [one(12), one(13), batch([11, 12, 13]), one(11)], released: [[11, 12, 13]], pulls: [10] },
    { frames: [one(15), batch([12, 11], true), batch([13, 14])], released: [[11, 12, 13, 14, 15]], pulls: [10, 12] },
    { frames: [batch([11], true), one(12)], released: [[11, 12]], pulls: [11] },
    { frames: [batch([11], true), batch([])], released: [[11]], pulls: [11] },
    { frames: [one(14), batch([13, 14])], released: [[13, 14]], pulls: [10] },
    { frames: [batch([9999]), one(11), one(12), one(11)], released: [[9999], [11], [12]], pulls: [] },
    { frames: [one(10), one(11), one(11)], released: [[11]], pulls: [] },
    { frames: [one(11, { streamid: 'other' })], released: [], pulls: [] },
    { frames: [one(11, { msg_data: undefined }), one(12, { msg_data: '{' }), one(13)], released: [[13]], pulls: [] },
  ])('after 10, case %#, releases $released', async ({ frames, released, pulls }) => {
    const { room, notes, heard, batches } = await connected();
    for (const frame of [batch([10]), ...frames]) room.sendRaw(JSON.stringify(frame));
    await pass(10);
    expect(notes()).toEqual([[10], ...released]);
    expect(heard(60003)).toEqual(pulls.map((pull_id) => ({ sig_no: 60003, pull_id, streamid: 'notes-70' })));
    expect(batches.at(-1)).toMatchObject([
      expect.arrayContaining([expect.objectContaining({ data: { page: 1 } })]),
      {},
    ]);
  });

  test('a gap is asked for until it is closed, also in a room without recovery', async () => {
    const { room, notes, heard } = await connected();
    // Drops the push of signal 1 and also the page that would bring it, so the first request for
    // the gap stays without an answer. The comma keeps ids such as 10 from matching.
    room.faults.frame = (text) => (text.includes('"signal_id":1,') ? 'drop' : undefined);
    room.note({});
    room.note({});
    await pass(100);
    room.faults.frame = undefined;
    expect(notes()).toEqual([]);
    await pass(20_000);
    expect([notes(), heard(60003).length]).toEqual([[[1, 2]], 2]);
  });

  test('a lost last signal is fetched, before a reconnect and after it', async () => {
    const { room, client, notes } = await connected({ scsNoteInterval: 5000 });
    client.startRecoverLogic();
    await pass(10);
    // Pushes are lost while pages get through. No later signal shows that there is a gap, so only
    // the regular pull, here after 5000 ms, can find the lost one.
    room.faults.frame = (text) => (text.includes('60005') ? 'drop' : undefined);
    for (const round of [1, 2]) {
      room.note({});
      await pass(7000);
      expect(notes().flat()).toHaveLength(round);
      room.cut();
      await pass(7000);
    }
  });

  test('goes on over HTTP while no socket opens', async () => {
    const { room, world, batches, token } = await connected();
    room.faults.refusals = 9;
    room.cut();
    room.history.pageSize = 1;
    room.note({});
    room.note({});
    // Both pages are read before anything is released: two requests, after 0 and after 1, but one
    // batch.
    await pass(2100);
    expect(batches.at(-1)).toMatchObject([[{ sig_id: 1 }, { sig_id: 2 }], { channel: 'NOTE', fromAjax: true }]);
    expect(world.posts.map(({ body }) => body)).toEqual([0, 1].map((id) => `secsign=${token}&signal_id=${id}`));
  });

  function lateJoiner() {
    const made = setUp();
    const { room, client } = made;
    room.restored = ['slides'];
    room.history.pageSize = 2;
    // Sends signals 1 to 5 before the pupil comes. Only the container `slides` is restored, so the
    // state consists of 1, 3 and 4. With two signals a page it takes two requests.
    for (const container of ['slides', undefined, 'slides', 'slides', 'quiz']) room.note({ data: '{}' }, container);
    const enter = () => {
      client.connect();
      client.startRecoverLogic();
    };
    return { ...made, enter };
  }

  test('a late pupil gets the state first, then the signals that were sent while it was fetched', async () => {
    const { room, world, enter, notes, batches, heard } = lateJoiner();
    world.requestLatency = () => 100;
    enter();
    await pass(150);
    // At 150 ms the restore reply is there and the first page of the state is under way, so signal
    // 6 must wait for it.
    room.note({}, 'slides');
    await pass(1000);
    expect(notes()).toEqual([[1, 3, 4], [6]]);
    expect(batches.at(-2)).toMatchObject([[{ data: '{}' }, {}, {}], { from: 'recovery', fromAjax: false }]);
    // The state is read backwards: before 6 the page holds 4 and 3, before 3 it holds 1. On the
    // socket `pull_id` works the other way and means the signals after it.
    expect(world.posts.map(({ body }) => body)).toEqual([
      'data={"container_ids":["restore"],"streamid":"notes-70","from_uid":"5"}',
      'data={"container_ids":["slides"],"streamid":"notes-70","from_uid":"5","pull_id":6}',
      'data={"container_ids":["slides"],"streamid":"notes-70","from_uid":"5","pull_id":3}',
    ]);
    expect(heard(60003)).toMatchObject([{ pull_id: 6 }]);
  });

  test.each([50, 500])('a signal that is sent as the pupil joins is not skipped (socket: %i ms)', async (latency) => {
    const { room, world, enter, notes } = lateJoiner();
    room.restored = [];
    world.latency = latency;
    // Only the first request is slow and ends about 100 ms after the join. Its answer may already
    // know of signal 6, which must still be released and not be taken for a part of the empty
    // state.
    world.requestLatency = vi.fn(() => 1).mockReturnValueOnce(latency + 100);
    room.onJoin(() => room.note({}));
    enter();
    await pass(2000);
    expect(notes()).toEqual([[6]]);
  });

  test('a late pupil gets the whole lesson if the state cannot be fetched', async () => {
    const { room, enter, notes } = lateJoiner();
    // The restore request itself succeeds here; what fails is fetching the signals of the
    // container. The client then falls back to all signals, including 2 and 5, which are not in
    // the state.
    room.faults.request = (endpoint) => endpoint === 'signals';
    enter();
    await pass(8000);
    expect(notes().flat()).toEqual([1, 2, 3, 4, 5]);
  });

  test('a signal that is older than the state does not come after it', async () => {
    const { room, enter, notes } = lateJoiner();
    enter();
    await pass(100);
    // Signal 2 belongs to no restored container, so the client has not seen it. It is dropped
    // because the state already reaches beyond it.
    room.sendRaw(JSON.stringify(one(2)));
    await pass(100);
    expect(notes()).toEqual([[1, 3, 4]]);
  });

  test('live signals wait no longer than five seconds for the state of the class', async () => {
    const { room, world, enter, notes } = lateJoiner();
    world.requestLatency = () => 10_000;
    enter();
    await pass(100);
    room.note({});
    await pass(4800);
    expect(notes()).toEqual([]);
    // Past the five seconds the client stops waiting for the state, and signal 6 must bring the
    // five earlier ones with it, in order.
    await pass(1200);
    expect(notes().flat()).toEqual([1, 2, 3, 4, 5, 6]);
  });

  test.each(['fails', 'hangs'])('when the restore request %s, the next signal brings the lesson', async (fault) => {
    const { room, world, enter, notes, heard } = lateJoiner();
    if (fault === 'fails') room.faults.request = () => true;
    else world.requestLatency = (path) => (path.endsWith('restore') ? 10_000 : 1);
    enter();
    await pass(8000);
    // Without a restore reply the client does not ask over the socket by itself. Signal 6 then
    // shows that 1 to 5 are missing, and the usual way of closing a gap fetches them.
    expect(heard(60003)).toEqual([]);
    room.note({});
    await pass(30_000);
    expect(notes().flat()).toEqual([1, 2, 3, 4, 5, 6]);
  });
});
