import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { School } from '@school/server';
import { publish } from '@school/services/packages';
import { startTrialSchool } from '@test/support/trial/school';
import type { SignalRecord } from '@/business/signal/types';
import { dataOf } from '@/business/signal/common/signalData';
import { RECEIVER } from '@/shell/inBrowser/protocol';
import { patience, Pupil } from '../room/classes';
import { Lecture, recordedCourse } from './lecture';

vi.setConfig({ testTimeout: 120_000, hookTimeout: 120_000 });

let school: School;
let pupil: Pupil;
beforeAll(async () => {
  school = await startTrialSchool();
  pupil = await Pupil.start(school);
});
afterAll(() => school.close());

beforeEach(() => pupil.closeRooms());

const says = (text: string, more = {}) => ({ sig_no: 5, data: { text }, ...more });
const texts = (signals: unknown) => (signals as SignalRecord[]).map((signal) => dataOf(signal).text);
const disconnected = ({ live }: Lecture) => pupil.client.waitFor(() => live.pupils.length === 0, patience);

test('a live class connects when its containers are ready, brings each page its signals, and ends with the room', async () => {
  const { client, home } = pupil;
  await client.run(home.pageId, `void KCefClient.addEventListener('OnExitVideoShow', (told) => (window.exit = told))`);
  const lecture = await Lecture.open(pupil, { numbers: [5] });
  const { live, window, setup } = lecture;
  expect(await lecture.start()).toMatchObject({ funcName: 'LectureStart', errNo: 1 });
  expect(await lecture.bootstrap()).toMatchObject({ funcName: 'LectureBootstrap', errNo: 0 });
  await client.run(window.pageId, 'listen([6])');
  expect(live.attempts).toEqual([]);
  await lecture.start();
  await lecture.connected();
  expect(await lecture.updates()).toEqual([{ event: 'INIT_CONTAINER_SETUP', data: { status: 0, data: {} } }]);

  live.push(says('for another lesson', { to_lessonid: 1 }));
  live.push(says('for the window', { sig_no: 6 }));
  live.push(says('first', { to_lessonid: setup.lessonId }));
  expect(texts(await lecture.got(1))).toEqual(['first']);
  expect(texts(await client.waitFor(() => client.run(window.pageId, 'got.length && got')))).toEqual(['for the window']);

  // Registrations survive a change of the route, but not a reload. The class goes on.
  await lecture.run('location.hash = "later"');
  live.push(says('second'));
  await lecture.got(2);
  await lecture.run('window.prepare = undefined; location.reload()');
  await client.waitFor(() => lecture.run('Boolean(window.prepare)'), patience);
  await lecture.bootstrap();
  await lecture.start();
  for (const text of ['third', 'fourth']) live.push(says(text));
  expect(texts(await lecture.got(2))).toEqual(['third', 'fourth']);
  const setUp = { event: 'INIT_CONTAINER_SETUP', data: { status: 0, data: {} } };
  await expect.poll(lecture.updates, { timeout: patience }).toEqual([setUp]);

  expect(live.attempts).toHaveLength(1);

  // The page ends its lecture and starts another one, which begins with all that the class has sent so far.
  await lecture.run('ZI2Dodeve.invokeMethod.lectureClose({})');
  await disconnected(lecture);
  await lecture.bootstrap();
  await lecture.start();
  await lecture.connected();
  live.push(says('in the next lecture'));
  live.note(says('on channel 6'));
  await lecture.clock(Date.now());
  const next = ['first', 'second', 'third', 'fourth', 'in the next lecture', 'on channel 6'];
  const heard = async () => new Set(texts(await lecture.got()).slice(2));
  await expect.poll(heard, { timeout: patience }).toEqual(new Set(next));

  await lecture.leave();
  await disconnected(lecture);
  expect(await client.waitFor(() => client.run(home.pageId, 'window.exit'))).toBeTruthy();
});

test('a pupil who joins late gets the state of the class, and then its notes in step with the video', async () => {
  const lecture = await Lecture.open(pupil, { numbers: [5] });
  const { live } = lecture;
  live.note(says('state', { time_produce: 1000 }), 'slides');
  live.restored = ['slides'];
  await lecture.bootstrap();
  await lecture.start();
  await lecture.connected();
  expect(texts(await lecture.got(1))).toEqual(['state']);

  await lecture.clock(10_000);
  live.faults.frame = () => 'drop';
  const lost = live.note(says('lost on the way', { time_produce: 20_000 }));
  live.faults.frame = undefined;
  live.note(says('next', { time_produce: 20_400 }));
  live.note(says('far ahead', { time_produce: 20_600 }));
  live.note(says('late', { time_produce: 9000 }));
  expect(texts(await lecture.got(2))).toEqual(['state', 'late']);
  expect(live.heard.map(({ message }) => message)).toContainEqual(
    expect.objectContaining({ sig_no: 60003, pull_id: lost - 1 }),
  );

  await lecture.clock(20_000);
  expect(texts(await lecture.got(4)).slice(2)).toEqual(['lost on the way', 'next']);
  await lecture.clock(20_200);
  expect(texts(await lecture.got(5)).slice(4)).toEqual(['far ahead']);
  await lecture.leave();
});

test('signals that were sent to a page do not reach the next page in the same view', async () => {
  const lecture = await Lecture.enter(pupil, { numbers: [5] });
  const run = (code: string) => pupil.client.run(lecture.window.pageId, code);
  onTestFinished(async () => void (await pupil.client.do('close', { window: lecture.window.id })));
  // While a page waits for its next document, the browser holds back messages for the current one.
  school.answer('/spy', async () => {
    // There are so many signals that some are still waiting when the next page's script runs.
    for (let count = 0; count < 1000; count++) {
      lecture.live.push(says('for the class'));
      await pause(1);
    }
    await lecture.got(1000);
    return { body: `<!doctype html><script>window.seen = []; ${RECEIVER} = (text) => seen.push(text)</script>` };
  });
  const signals = `window.seen && [seen.filter((text) => text.includes('for the class')).length]`;
  await run(`listen([5]); void setTimeout(() => (location.href = '${school.url('static', '/spy')}'))`);
  expect(await pupil.client.waitFor(() => run(signals), patience)).toEqual([0]);
});

test('a recorded lesson plays the signals from its file, by the position that the page reports', async () => {
  const signals = [says('at 0'), says('black-listed', { sig_no: 105 }), says('at 1000'), says('never', { sig_no: 6 })];
  const lines = signals.map((signal_data, index) => ({ time_produce: index * 500, signal_data }));
  const file = [{ version: 2 }, ...lines].map((line) => JSON.stringify(line)).join('\n');
  const lecture = await Lecture.open(pupil, {
    numbers: [5, 6, 105],
    courseConfig: { ...recordedCourse, signo_filter_blacklist: { 6: {}, '100-110': {} } },
    packages: [await publish(10, { 'merge_signal.txt': file })],
  });
  await lecture.bootstrap();
  await lecture.start();
  // This asks for the list of signals, because its answer comes after everything that was asked before.
  const playTo = (time: number) =>
    lecture.run(
      `ZI2Dodeve.signalPlayer.update(${time}); ZI2Dodeve.signalPlayer.getAllSignals().then(() => got.splice(0))`,
    );
  expect([await playTo(1000), await playTo(2000), await playTo(3000)].map(texts)).toEqual([['at 0'], ['at 1000'], []]);
  const all = await pupil.client.run(lecture.window.pageId, 'ZI2Dodeve.signalPlayer.getAllSignals()');
  expect(all).toEqual([0, 2].map((index) => ({ startTime: index * 500, data: signals[index] })));
  await lecture.leave();
});

test('an older page, which opens the connection itself, gets signals until it leaves', async () => {
  const lecture = await Lecture.open(pupil);
  const { lessonId: lessonID, lcsConfig } = lecture.setup;
  const { longConnSign: scsConfig } = lcsConfig[0] as { longConnSign: object };
  const data = JSON.stringify({ scsConfig, lessonID, connectID: 'older', uid: 1 });
  await lecture.run(`ZI2Dodeve.invokeMethod.realTimeClient('start', ${data}).then(() => listen([5]))`);
  await lecture.connected();
  lecture.live.push(says('hello', { to_lessonid: lessonID }));
  expect(texts(await lecture.got(1))).toEqual(['hello']);
  await lecture.leave();
  await disconnected(lecture);
});

test('when a class moves on to another window, the lecture continues there, and the old connection ends', async () => {
  const first = await Lecture.enter(pupil);
  const switched = await Lecture.open(pupil, { numbers: [5] }, (enter) =>
    pupil.ask(first.window, `invokeMethod.goClassRoom(${JSON.stringify(JSON.stringify({ enter, switchRoom: true }))})`),
  );
  await disconnected(first);
  await switched.bootstrap();
  await switched.start();
  await switched.connected();

  // The page ends its lecture before it moves the class on to the next window.
  await switched.run('ZI2Dodeve.invokeMethod.lectureClose({})');
  await disconnected(switched);
  const last = await Lecture.open(pupil, { numbers: [5] }, (url) =>
    pupil.ask(switched.window, `invokeMethod.PCStageSwitch('SAN_LIVE_GO2_LIVE', ${JSON.stringify({ url })})`),
  );
  await last.bootstrap();
  await last.start();
  await last.connected();
  last.live.push(says('still here'));
  expect(texts(await last.got(1))).toEqual(['still here']);
  await pupil.client.do('close', { window: last.window.id });
  await disconnected(last);
});
