// The long connection of an installed client, since a client in development does not send its quality log.
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { LiveRoom } from '@school/live';
import type { School } from '@school/server';
import { dataOf } from '@/business/signal/common/signalData';
import { logsOf } from '@test/support/home';
import { install } from '@test/support/client';
import { isQualityUpload, qualityRecords } from '@test/support/qualityLog';
import { startTrialSchool } from '@test/support/trial/school';
import { patience, Pupil } from '../room/classes';
import { Lecture } from './lecture';

vi.setConfig({ testTimeout: 120_000, hookTimeout: 120_000 });

const CHAT = 31001;
const numbers = [CHAT];

let school: School;
let pupil: Pupil;
// One installed and signed-in client serves all the tests. Rooms that a failed test has left open
// are closed before the next one.
beforeAll(async () => {
  school = await startTrialSchool();
  pupil = await Pupil.start(school, undefined, await install(school));
  await pupil.client.run(pupil.home.pageId, `KCefClient.invokeMethod('Login', '13800002222', '2222', 'cookie')`);
});
afterAll(() => school.close());

beforeEach(() => pupil.closeRooms());

const until = <Value>(question: () => Value) => pupil.client.waitFor(question, patience);
const say = (room: LiveRoom, text: string) => room.push({ sig_no: CHAT, data: { text } });
/**
 * Waits until the lecture has got `count` signals, and returns their texts in the order of
 * arrival.
 */
const texts = async (lecture: Lecture, count: number) =>
  (await lecture.got(count)).map((signal) => dataOf(signal).text);

const logs = (): string => logsOf(pupil.client);

test('no signal is lost over a bad line, and the school gets the quality log', async () => {
  const lecture = await Lecture.enter(pupil, { numbers });
  const { live, setup } = lecture;
  // Passes on a point of the quality log, as the page of a room would. The numbers given here come
  // back in the upload that is checked at the end.
  const mark = (point: string, data: object) =>
    lecture.run(`ZI2Dodeve.invokeMethod.markPoint('LCS', ${JSON.stringify({ point, data })})`);
  await mark('initParams', { uid: 1, liveRoomID: live.id, lessonID: setup.lessonId, pathInfo: '/3/4' });
  await mark('connect', { action: 102 });
  // Text that is not JSON, a list with null and a broken entry, a bare array, and five million
  // characters. The signal sent next must still arrive over the same connection.
  for (const text of ['no JSON', '{"sig_no":50006,"msg_list":[null,"{"]}', '[]', 'x'.repeat(5_000_000)])
    live.sendRaw(text);
  say(live, 'before');
  await lecture.got(1);
  // Read after the first signal has arrived: this is the version from which the client has to
  // catch up once the line is cut.
  const { version } = live.history;

  // The faults are set before the cut, because the client may try to connect again at once. The
  // neighbour's text must never show up among the signals.
  live.faults.neighbour = { sig_no: CHAT, data: { text: 'from a neighbour at the plain port' } };
  live.faults.refusals = 2;
  live.cut();
  say(live, 'without a socket');
  live.note({ sig_no: CHAT, data: { text: 'on channel 6' } });
  // Four attempts: the first connection, the two refused ones, and the one that succeeds.
  await until(() => live.heard.at(-1)?.via === 'socket' && live.attempts.length === 4);
  say(live, 'after');
  await lecture.got(3);
  await lecture.clock(Date.now());
  // The text on channel 6 was sent before 'after' but is expected last, so three signals are
  // awaited before the clock is set, and the fourth after it.
  expect(await texts(lecture, 4)).toEqual(['before', 'without a socket', 'after', 'on channel 6']);
  expect(live.attempts.map(({ scheme }) => scheme)).toEqual(['wss', 'wss', 'wss', 'wss']);
  const overHttp = live.heard.filter(({ via }) => via === 'pull');
  // There is exactly one pull, and it starts from the version known before the cut.
  expect(overHttp).toMatchObject([{ message: { cur_ver_id: String(version) } }]);
  const firstFrame = live.heard.slice(live.heard.indexOf(overHttp[0])).find(({ via }) => via === 'socket');
  // The pull has brought the one signal pushed meanwhile, so the new socket begins one version
  // later. With the old version that signal would come twice.
  expect(firstFrame?.message).toEqual({ sig_no: 50002, data: { cur_ver_id: version + 1 } });
  await lecture.run(`ZI2Dodeve.CommonData.setUid(2222)`);
  await until(async () => (await lecture.run('ZI2Dodeve.CommonData.getMsgVerId()')) === live.history.version);

  await lecture.leave();
  // The upload is awaited only after the pupil has left the room. The room's id in the query tells
  // it from uploads of other rooms.
  const upload = await school.waitFor((one) => isQualityUpload(one) && one.query.liveRoomID === `${live.id}`, patience);
  // Composed of the `pathInfo` '/3/4' given above and the id of the live room.
  expect(upload.query.nodesID).toBe(`3,4,${live.id}`);
  const actions = (await qualityRecords(upload)).map(({ action }) => action);
  expect(actions).toEqual(expect.arrayContaining([100, 101, 102, 200, 300, 1300]));
  const [{ longConnSign }] = setup.lcsConfig as ReturnType<LiveRoom['config']>[];
  await until(() => logs().includes('上传长链接日志 成功'));
  // The log mentions the overlong message by its size. The next check makes sure that it does not
  // contain the sign of the connection.
  expect(logs()).toContain('(5000000 characters)');
  expect(logs().includes(longConnSign.connSign)).toBe(false);
});

test('a pupil whose token has expired before the class begins gets a new one, and the signals', async () => {
  // The sign ran out a minute ago, so the client has to renew it before it can connect.
  const lecture = await Lecture.enter(pupil, { numbers, terms: { signAvailableTime: Date.now() - 60_000 } });
  expect(logs()).toContain('checkSign 签名过期');
  say(lecture.live, 'hello');
  expect(await texts(lecture, 1)).toEqual(['hello']);
  await lecture.leave();
});

test('after a change of room or a crash, the old connection ends and the next room gets its own', async () => {
  const { client } = pupil;
  const first = await Lecture.enter(pupil, { numbers });
  // Kept for comparison: the value must be the same after the change of room, and an empty list
  // after the pupil has left.
  const awake = await client.do('awake');
  const seenHome = pupil.watchHome();
  // Encoded twice: the inner JSON is the argument itself, and the outer call makes it a string
  // literal in the code that is run.
  const switchTo = (enter: string) =>
    pupil.ask(first.window, `invokeMethod.goClassRoom(${JSON.stringify(JSON.stringify({ enter, switchRoom: true }))})`);
  const second = await Lecture.open(pupil, { numbers }, switchTo);
  // The old connection has to end before the new page has even been started.
  await until(() => first.live.pupils.length === 0);
  await second.bootstrap();
  await second.start();
  await second.connected();
  say(first.live, 'in the first room');
  say(second.live, 'in the second room');
  expect(await texts(second, 1)).toEqual(['in the second room']);
  expect([seenHome(), await client.do('awake')]).toEqual([false, awake]);

  // Done once a room window with another id exists, which shows that the crashed one has been
  // replaced.
  const crash = async () => {
    await client.do('crash', { page: second.page });
    await until(async () => (await pupil.rooms()).some(({ id }) => id !== second.window.id));
  };
  // The same setup leads to the same live room, so its history is still there for the new page.
  const again = await Lecture.open(pupil, second.setup, crash);
  await until(() => second.live.pupils.length === 0);
  say(second.live, 'while the pupil was away');
  await again.bootstrap();
  await again.start();
  // The new page starts with nothing and therefore gets the whole history, including the signal
  // that was pushed while nobody was connected.
  expect(await texts(again, 2)).toEqual(['in the second room', 'while the pupil was away']);
  expect(again.live.pupils).toHaveLength(1);

  await again.leave();
  await until(() => again.live.pupils.length === 0);
  // The first room saw one attempt; the second saw two, one before the crash and one after it.
  expect([first.live.attempts.length, second.live.attempts.length, await client.do('awake')]).toEqual([1, 2, []]);
});
