/*
 * Drives the log from page marks and client calls to the uploaded archive, and checks the records
 * that reach the test school. `setUp` gives each test its own log, folder and hand-moved clock.
 * File work and requests really run, so their results are awaited by polling. The school and its
 * list of requests are shared, which is why the list is emptied before each test.
 */
import { mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { handleMarkPoint } from '@/common/application/marks';
import { time } from '@/service/time';
import { host } from '@/shell';
import { startSchool } from '@school/server';
import { isQualityUpload, qualityRecords } from '@test/support/qualityLog';
import { enrol } from '@test/support/units';
import { SocketMarkPoint } from '.';
import { QualityFile } from './qualityFile';

vi.setConfig({ testTimeout: 30_000 });

const school = await enrol(await startSchool());
const pupil = { uid: 5, liveRoomID: 70, lessonID: 7, streamID: 's', pathInfo: '/1/2' };
const mark = (point: string, data?: object) => handleMarkPoint('LCS', { point, data });

beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  school.requests.length = 0;
  // Without an offset the log takes its times from `serverNow`, until a test sets one.
  time._syncMediaTime({});
});

/** Only the clock of the log is a fake. Files and requests take their real time. */
function setUp({ isDev = false, leftover = '' } = {}) {
  let now = 1_000_000;
  const timers = new Set<{ at: number; run: () => void }>();
  const clock = {
    now: () => now,
    // Five ahead of `now`, so a record shows which of the two clocks gave its time.
    serverNow: () => now + 5,
    after(ms: number, run: () => void) {
      const timer = { at: now + ms, run };
      timers.add(timer);
      return () => void timers.delete(timer);
    },
  };
  // The step of 20 ms divides both 980 and 120,000, so runs fall due exactly. The loop goes over a
  // copy because a run can arm new timers, and the `delete` skips a timer that an earlier run has
  // cancelled.
  const pass = (ms: number) => {
    for (const end = now + ms; now < end;) {
      now += 20;
      for (const timer of [...timers]) if (timer.at <= now && timers.delete(timer)) timer.run();
    }
  };
  const folder = mkdtempSync(join(host.app.settings.dataDir!, 'lcslog-'));
  if (leftover) writeFileSync(join(folder, 'data.json'), leftover);
  const log = new SocketMarkPoint(new QualityFile(folder), clock, isDev);
  log.init();
  mark('initParams', pupil);
  return { log, pass, timers, folder };
}

/**
 * The count covers all uploads since the test began, failed attempts included.
 */
async function uploads(count: number) {
  await vi.waitFor(() => expect(school.requests.filter(isQualityUpload)).toHaveLength(count), 20_000);
  return school.requests.filter(isQualityUpload);
}

test('a class is written down and sent when it is left', async () => {
  const { log, pass, timers } = setUp();
  mark('connect', { action: 102, data: { st: 900_000, net: 'wifi' } });
  // One sample falls due before the socket is connected. It is the leading 1 of the first batch.
  pass(980);
  time._syncMediaTime({ ntpOffset: 100 });
  log.markConnect({ action: 100, st: 1, et: 2 });
  const note = { sig_id: 1, sig_no: '36003' };
  // The doubled signal gives one record, while the fetched one below gives its own despite the
  // same ID.
  log.handleSignal([note, note], { channel: 'NOTE' });
  log.handleSignal([{ sig_id: 1, sig_no: 8, msg_id: 'n' }], { channel: 'NOTE', fromAjax: true });
  log.handleSignal([{ msg_id: 'm' }, {}], { channel: 'NORMAL' });
  // Sixty more samples, now connected: 59 complete the first batch of 60, and the exit writes the
  // last one.
  pass(60 * 980);
  log.markExitROOM();
  mark('connect', { action: 102 });
  expect(timers.size).toBe(0);

  const [upload] = await uploads(1);
  expect(upload.query).toEqual({ uid: '5', liveRoomID: '70', nodesID: '1,2,70' });
  const records = await qualityRecords(upload);
  expect(records).toMatchObject([
    { action: 102, net: 'wifi', st: 1_000_005, uid: 5, lessonID: 7, app_id: 'pcstudent' },
    { action: 100, st: 101, et: 102 },
    { action: 300, signalID: 1, msgType: 7 },
    { action: 302, signalID: 1, msgType: 8 },
    { action: 1301, msgid: 'n' },
    { action: 1300 },
    { action: 200, inClass: [1, ...Array<number>(59).fill(3)], st: 900_000 },
    { action: 200, inClass: [3] },
  ]);
  // The clock stood at 1,000,980 after the first `pass`, and the offset adds 100.
  const times = { st: 1_001_080, et: 1_001_080 };
  expect(records[5]).toEqual({
    uid: 5,
    os: 'pcstu',
    version: '8.4.0',
    tjversion: 1,
    action: 1300,
    msgid: 'm',
    ...times,
  });
  expect(JSON.stringify(records)).not.toContain('pathInfo');
});

test('every two minutes the lines since are sent, in three attempts; nothing after the class is over', async () => {
  const { log, pass, timers } = setUp();
  const mend = school.answer(isQualityUpload, { body: 'no JSON' });
  onTestFinished(mend);
  log.markConnect({ action: 100 });
  pass(120_000);
  // The upload has already asked for the file's lines, so this record falls into the next batch.
  log.markConnect({ action: 101 });
  // The timer is armed again only when the round of three failed attempts is over.
  await vi.waitFor(() => expect(timers.size).toBe(1), 20_000);
  expect(await qualityRecords((await uploads(3))[2])).toMatchObject([{ action: 100 }]);
  mend();
  mark('classOver');
  log.markConnect({ action: 100 });
  log.markExitROOM();
  expect(await qualityRecords((await uploads(4))[3])).toMatchObject([{ action: 101 }]);
  expect(timers.size).toBe(0);
});

// In the first row the address comes from the first of two records. In the second row the last
// line is cut off, so no record is read and the address has no query, yet the archive is sent.
test.each([
  ['{"uid":4,"liveRoomID":60}\r\n\n{}\n', { uid: '4', liveRoomID: '60' }],
  ['{"uid":4}\n{"ui', {}],
])('what an earlier room has left is sent apart, and does not hold up the new one', async (leftover, query) => {
  const { log, folder } = setUp({ leftover });
  log.markConnect({ action: 100 });
  expect((await uploads(1))[0].query).toEqual(query);
  await expect
    .poll(() => JSON.parse(readFileSync(join(folder, 'data.json'), 'utf8')) as unknown)
    .toMatchObject({ uid: 5 });
  expect(readdirSync(folder)).toEqual(['data.json']);
});

test('a development run keeps its log', async () => {
  const { log, folder } = setUp({ isDev: true });
  log.markConnect({ action: 100 });
  log.markExitROOM();
  await expect.poll(() => readFileSync(join(folder, 'data.1000000.json'), 'utf8')).toContain('"action":100');
  expect(school.requests).toEqual([]);
});
