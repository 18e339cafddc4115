// Tests the long connection over real sockets with the demo school.
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { runtimeConfig } from '@/config/runtimeConfig';
import { writeRules } from '@/common/network/cloudRules/ruleList';
import { commonData } from '@/data/commonData';
import type { LiveRoom } from '@school/live';
import { startSchool } from '@school/server';
import { secrets, secretsIn } from '@test/support/secrets';
import { notOnMac } from '@test/support/systems';
import { enrol } from '@test/support/units';
import { WebSocketConnect } from './base-connnect/WebSocketConnect';
import type { Fields, SocketParameters } from './declare';
import { LCSManager } from './LCSManager';
import { LongLiveSocket } from './LongLiveSocket';
import { SocketLite } from './offered/socketLite';
import { realSurroundings } from './surroundings';

// Longer than the 20 seconds that `until` waits, so a condition that never holds can fail with its
// own assertion error before the test runs out of time.
vi.setConfig({ testTimeout: 30_000 });

/**
 * The tests below share this school, so a new test that counts pupils or signals should take a
 * room number of its own.
 */
const school = await enrol(await startSchool());
/**
 * Holds the arguments of each `console.log` call. It is shared as well: a test that measures the
 * log or looks for a missing text empties it first.
 */
const logged: unknown[] = [];
/**
 * `waitFor` tries again only when the check throws. A check that merely returns false would pass
 * at once, so the checks have to use `expect`.
 */
const until = (check: () => unknown) => vi.waitFor(check, { timeout: 20_000, interval: 5 });

// The `void` matters: the spy is itself a function, and vitest would call a function returned from
// `beforeAll` as the cleanup.
beforeAll(() => void vi.spyOn(console, 'log').mockImplementation((...line) => logged.push(line)));

/**
 * Joins a room as pupil 5. `more` is spread last and so can replace the defaults. `leave` is
 * registered before `connect` runs, so the client is closed even if connecting throws, and it can
 * therefore run a second time after a test has called it. `numbers` reads the list afresh at each
 * call.
 */
function connect(scsConfig: SocketParameters['scsConfig'], more: Partial<SocketParameters> = {}) {
  const got: Fields[] = [];
  const onMsg = (records: Fields[]) => void got.push(...records);
  const client = new LongLiveSocket({ connectID: 'test', uid: 5, enableChannel6: true, scsConfig, onMsg, ...more });
  const leave = () => {
    client.disconnect();
    client.exitRoom();
  };
  onTestFinished(leave);
  client.connect();
  return { client, leave, numbers: () => got.map(({ sig_no }) => sig_no) };
}

// Signals 1 and 2 are older than the pupil's arrival, but only 1 belongs to the restored
// container, so 2 must not come out. Afterwards 3 arrives through channel 6 and 4 through the
// normal channel, which gives 1, 3, 4.
test('a pupil gets the state and both channels, and pages can read the version', async () => {
  const room = school.live.room(1001);
  room.restored = ['slides'];
  room.note({ sig_no: 1 }, 'slides');
  room.note({ sig_no: 2 });
  // The ID ends in uid 5 followed by room 1001, the same order in which `roomParameters` joins
  // them. The version is saved under it, and `commonData` finds it again once it knows these two
  // numbers.
  const { client, numbers, leave } = connect(room.config(5), { connectID: 'liveMsgWin_tovrel_51001' });
  client.startRecoverLogic();
  await until(() => expect([numbers(), room.pupils]).toEqual([[1], [5]]));
  room.note({ sig_no: 3 });
  room.push({ sig_no: 4 });
  await until(() => expect(numbers()).toEqual([1, 3, 4]));
  leave();
  await until(() => expect(room.pupils).toEqual([]));
  commonData.setUid(5);
  commonData.setLiveRoomId(1001);
  expect(commonData.getMsgVerId()).toBe(room.history.version);
});

test('a small socket emits what it hears, and can be connected again', async () => {
  const room = school.live.room(1002);
  const { connSign, idc } = room.config(5).longConnSign;
  const { wssHost, wssPort } = idc.idcList[0];
  const url = `ws://${wssHost}:${wssPort}/elive?secsign=${connSign}`;
  const socket = new SocketLite();
  onTestFinished(() => socket.disConnect(true));
  const [heard, closed] = [vi.fn(), vi.fn()];
  socket.on('message', heard).on('close', closed);
  // There is no connection yet, so this text is dropped and not kept for later.
  socket.send('lost');
  socket.connect(url);
  await until(() => expect(socket.getState()).toBe(1));
  // Does nothing, because the socket is already open. A second connection would show up as another
  // pupil in the room.
  socket.connect(url);
  socket.send('#9#');
  await until(() => expect(heard).toHaveBeenCalledExactlyOnceWith('#10#'));
  expect(room.pupils).toEqual([5]);
  socket.disConnect();
  // Retrying before this event would put a new socket in place of the closing one, and
  // `SocketLite` ignores the `close` of a socket it has replaced.
  await until(() => expect(closed).toHaveBeenCalledOnce());
  socket.retry(url);
  await until(() => expect([room.pupils, socket.retryCount]).toEqual([[5], 1]));
});

/**
 * Resolves to 'open' or to the text of the error, whichever comes first, and never rejects, so
 * that a test can compare both outcomes in the same way. The plain address stays empty because
 * only `wss` is connected.
 */
function openSecurely(host: string, room: LiveRoom): Promise<string> {
  const { connSign } = room.config(5).longConnSign;
  return new Promise((done) => {
    const listeners = { onConnected: () => done('open'), onScsError: done, onScsData() {}, onDisConnected() {} };
    const transport = new WebSocketConnect({ wsUrl: '', wssUrl: `wss://${host}/elive?secsign=${connSign}` }, listeners);
    onTestFinished(() => transport.close());
    transport.connect('wss');
  });
}

// An error about the certificate's names shows that the second host was reached too. The
// connection fails because of the name, not because the host could not be found.
test.each([
  ['lcs-tx.korvani.test', 'open'],
  ['stranger.test', expect.stringContaining("certificate's altnames")],
])('the certificate at %s is checked', async (host, outcome) => {
  expect(await openSecurely(host, school.live.room(1002))).toEqual(outcome);
});

test('a server with the right name but a self-signed certificate gets no token', async () => {
  const identityFolder = await mkdtemp(join(tmpdir(), 'impostor-'));
  const impostor = await startSchool({ identityFolder });
  const { resolve } = runtimeConfig;
  // Sends the genuine host name to the impostor's port, so the name matches and only the issuer of
  // the certificate can give it away. The setting is shared, hence the cleanup puts the old value
  // back.
  runtimeConfig.resolve = { 'lcs-tx.korvani.test': `127.0.0.1:${impostor.port}` };
  onTestFinished(async () => {
    runtimeConfig.resolve = resolve;
    await impostor.close();
    await rm(identityFolder, { recursive: true });
  });
  const room = impostor.live.room(1);
  expect(await openSecurely('lcs-tx.korvani.test', room)).toMatch(/certificate/);
  const poll = { body: '', signal: new AbortController().signal };
  await expect(realSurroundings.post('https://lcs-tx.korvani.test/elive/notes', poll)).rejects.toThrow(/certificate/);
  // The token is part of the socket's address and would arrive with the first request. Both lists
  // being empty shows that the handshake failed before anything was sent.
  expect([room.attempts, impostor.requests]).toEqual([[], []]);
});

// The `ws` library raises an error when a socket is closed before it has opened. The transport has
// to keep that to itself: an extra 'error' in `told` would never equal the expected list. The
// states go from closed (3) to connecting (0) and back to 3.
test.each(['ws', 'wss'] as const)(
  'a %s that is closed while it connects reports no error, only its end',
  async (kind) => {
    const told: string[] = [];
    const tell = (what: string) => () => void told.push(what);
    const transport = new WebSocketConnect(
      { wsUrl: 'ws://lcs-tx.korvani.test/elive', wssUrl: 'wss://lcs-tx.korvani.test/elive' },
      { onConnected: tell('open'), onScsData: tell('data'), onScsError: tell('error'), onDisConnected: tell('close') },
    );
    const states = [transport.readyState];
    transport.connect(kind);
    states.push(transport.readyState);
    transport.close();
    await until(() => expect(told).toEqual(['close']));
    expect([...states, transport.readyState]).toEqual([3, 0, 3]);
  },
);

test('a frame of many megabytes causes only a short log line', async () => {
  const room = school.live.room(1003);
  const { numbers } = connect(room.config(5));
  await room.whenJoined();
  // Emptied only after the pupil has joined, so that the log lines about connecting do not count
  // towards the limit of 3000 characters.
  logged.length = 0;
  room.sendRaw('x'.repeat(5_000_000));
  // This signal follows the huge frame on the same connection. Once it has arrived, the frame has
  // been dealt with, and the connection has survived it.
  room.note({ sig_no: 1 });
  await until(() => expect(numbers()).toEqual([1]));
  expect(JSON.stringify(logged)).toContain('(5000000 characters)');
  expect(JSON.stringify(logged).length).toBeLessThan(3000);
});

test('leaving the room aborts a request that hangs', async () => {
  const room = school.live.room(1004);
  // Counts the sockets of the whole process, so those of earlier tests have to be gone before this
  // test starts.
  const sockets = () => process.getActiveResourcesInfo().filter((kind) => /TCPSocket|TLS/.test(kind)).length;
  await until(() => expect(sockets()).toBe(0));
  school.requests.length = 0;
  onTestFinished(school.answer('/elive/restore', { endless: true }));
  const { client, leave } = connect(room.config(5));
  client.startRecoverLogic();
  // Waits for both the hanging request and the socket, so that leaving has to end the two of them.
  await Promise.all([school.waitFor('/elive/restore'), room.whenJoined()]);
  expect(sockets()).toBeGreaterThan(0);
  leave();
  await until(() => expect(sockets()).toBe(0));
});

test('a token that the school does not know is refused, and is in no log line', async () => {
  const config = school.live.room(1005).config(5, { scsNoteInterval: 1 });
  const onError = vi.fn();
  // The refusal repeats the token, so a log line that quoted the reply would give it away.
  onTestFinished(school.answer('/elive/notes', { body: `no such secsign=${secrets.token}` }));
  connect({ ...config, longConnSign: { ...config.longConnSign, connSign: secrets.token } }, { onError });
  await until(() => expect(JSON.stringify(logged)).toContain('短链接拉取失败'));
  expect(onError).toHaveBeenCalledOnce();
  expect(secretsIn(JSON.stringify(logged))).toEqual([]);
});

notOnMac('the native client carries signals too', async () => {
  const room = school.live.room(1006);
  const config = room.config(5);
  const idcList = [{ idcTag: 'TX', wsHost: '127.0.0.1', wsPort: school.port }];
  const longConnSign = { ...config.longConnSign, idc: { idcList } };
  // Sent before the client connects, so it has to reach the pupil from what the room has kept.
  room.push({ sig_no: 1 });
  const { numbers } = connect({ ...config, longConnSign }, { enableNsock: true });
  await until(() => expect(numbers()).toEqual([1]));
});

// The groups are identical, so the different origin comes from their number alone.
test.each([
  [1, 'https://lcs-tx.korvani.test'],
  [2, 'https://live.test'],
])('with %i groups of rules an older page finds its signals at %s', (length, origin) => {
  writeRules(Array.from({ length }, () => ({ cfg: [{ name: 'stream', domain: 'live.test', patterns: [] }] })));
  onTestFinished(() => writeRules([]));
  expect(new LCSManager().getScsOrigin()).toBe(origin);
});

test('an older page has one connection, whose address refresh ends with it', async () => {
  const room = school.live.room(1007);
  const manager = new LCSManager();
  const got: unknown[] = [];
  manager.on('message', (records, { channel }) => got.push([records.length, channel]));
  const conf = { connectID: 'older', uid: 5, scsConfig: room.config(5, { atsTimerInterval: 20 }).longConnSign };
  // Has no connection record, and must neither connect nor prevent the next start. The repeated
  // start after it must not open a second connection, as the single attempt at the end shows.
  manager.start({ connectID: 'without a record' });
  manager.start(conf);
  manager.start(conf);
  const heard = () => room.heard.map(({ message }) => message);
  // `Service.refreshAddress` sends `cmdno` 2 as long as the connection is not closed.
  const refresh = { cmdno: 2, os: runtimeConfig.appOs, streamid: '' };
  for (const part of [refresh, { sig_no: 50002 }]) {
    await until(() => expect(heard()).toContainEqual(expect.objectContaining(part)));
  }
  room.push({ sig_no: 1 });
  await until(() => expect(got).toEqual([[1, 'NORMAL']]));
  manager.stop();
  await until(() => expect(room.pupils).toEqual([]));
  logged.length = 0;
  await new Promise((done) => setTimeout(done, 100));
  // `refreshAddress` writes this word to the log before each request, so its absence shows that no
  // refresh has run since the stop.
  expect(JSON.stringify(logged)).not.toContain('atsAddr');
  expect(room.attempts).toHaveLength(1);
});
