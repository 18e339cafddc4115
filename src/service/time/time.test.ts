import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { writeRules } from '@/common/network/cloudRules/ruleList';
import { request } from '@/common/network/request/request';
import { memoryData } from '@/data/memoryData';
import { MemoryKey } from '@/enum/storeKeys';
import { dateFormat } from '@/utils/date';
import { uptimeClock } from '@/utils/uptime';
import type { Answer } from '@school/answers';
import { startSchool } from '@school/server';
import { startNtpServer } from '@test/support/ntpServer';
import { enrol } from '@test/support/units';
import { ClockRecord } from './clockRunner';
import { askNtp } from './ntp';
import { Time, time } from './time';
import { UpdateNtpDate } from './updateNtpDate';

const HOUR = 3_600_000;
const school = await enrol(await startSchool());
const sites = ['one', 'two', 'three'].map((name) => `https://${name}.elsewhere.test/`);

const answer = (given: Answer) => onTestFinished(school.answer({ path: '/' }, given));
const inTime = (ms: number) => new Date(Date.now() + ms);
const offset = () => memoryData.get(MemoryKey.ntpDiffTime);

async function ntpServer(...args: Parameters<typeof startNtpServer>) {
  const server = await startNtpServer(...args);
  onTestFinished(() => server.close());
  return server;
}

/** Returns a runner that succeeds for the first `done` commands. */
class Scripted extends ClockRecord {
  constructor(private readonly done: number) {
    super();
  }

  override run(command: string): Promise<string> {
    if (this.commands.length >= this.done) return super.run(command);
    this.commands.push(command);
    return Promise.resolve('');
  }
}

beforeEach(() => {
  memoryData.set(MemoryKey.ntpDiffTime, undefined);
  memoryData.set(MemoryKey.ServerDiffTime, undefined);
  school.requests.length = 0;
});

it('learns the time of the school from its answers, once a minute', () => {
  let uptime = 0;
  const clock = new Time(undefined, () => uptime);
  expect(clock._getNowTimeStamp() - Date.now()).toBeCloseTo(0, -2);
  clock._syncServerTime('nonsense');
  clock._syncServerTime(undefined);
  clock._syncServerTime(inTime(5 * HOUR).toUTCString());
  uptime = 59_999;
  clock._syncServerTime(inTime(0).toUTCString());
  expect(clock._getNowTimeStamp() - Date.now()).toBeGreaterThan(5 * HOUR - 1100);
  uptime = 60_000;
  clock._syncServerTime(inTime(0).toUTCString());
  expect(clock._getNowTimeStamp() - Date.now()).toBeLessThan(1100);
});

it.each([
  ['8 hours ahead, as with a wrong time zone', 8, 8, true],
  ['61 days ahead', 61 * 24, 61 * 24, false],
  ['years behind', -25 * 365 * 24, -25 * 365 * 24, false],
  ['years behind at the start, and set right since then', 0, -25 * 365 * 24, false],
])('an answer of the school confirms the clock, or not: %s', async (_, hours, atStart, isConfirmed) => {
  vi.useFakeTimers({ toFake: ['Date'], now: inTime((atStart - hours) * HOUR) });
  const clock = new Time(undefined, () => 0);
  vi.useRealTimers();
  clock._syncServerTime(inTime(-hours * HOUR).toUTCString());
  const confirmed = clock.confirmed.then(() => true);
  expect(await Promise.race([confirmed, new Promise((done) => setImmediate(done, false))])).toBe(isConfirmed);
});

it('goes on by itself when the system clock is set, and while the machine sleeps', () => {
  vi.useFakeTimers({ toFake: ['Date', 'performance'], now: 0 });
  onTestFinished(() => void vi.useRealTimers());
  let slept = 0;
  const clock = new Time(
    undefined,
    uptimeClock(() => performance.now() + slept),
  );
  clock._syncServerTime(inTime(5 * HOUR).toUTCString());
  const times = () => [clock._getNowTimeStamp(), memoryData.get(MemoryKey.ServerDiffTime)];
  expect(times()).toEqual([5 * HOUR, 5 * HOUR]);
  vi.setSystemTime(3 * HOUR);
  expect(times()).toEqual([5 * HOUR, 2 * HOUR]);
  slept = 8 * HOUR;
  vi.advanceTimersByTime(1000);
  vi.setSystemTime(11 * HOUR);
  expect(times()).toEqual([13 * HOUR + 1000, 2 * HOUR + 1000]);
});

it('learns it from every answer to the client, redirects included', async () => {
  writeRules([]);
  const date = inTime(HOUR).toUTCString();
  answer({ status: 302, headers: { date, location: '/next' } });
  await request('https://www.korvani.test/');
  expect(time._getNowTimeStamp()).toBeGreaterThanOrEqual(Date.parse(date));
});

it("keeps the player's time", () => {
  expect(time._getNowMediaTime()).toEqual({});
  time._syncMediaTime({ ntpOffset: 3 });
  expect(time._getNowMediaTime()).toEqual({ ntpOffset: 3 });
});

it.each([
  ['both commands work', 2, 0],
  ['the second is refused', 1, 3 * HOUR],
  ['none is run', 0, 3 * HOUR],
])('sets a clock that is three hours off; when %s the offset is %s', async (_what, done, left) => {
  answer({ headers: { date: inTime(3 * HOUR).toUTCString() } });
  const runner = new Scripted(done);
  await new UpdateNtpDate({ sites, servers: [], runner, isMac: false })._bootstrap();
  const then = inTime(3 * HOUR);
  expect(runner.commands[0]).toBe(`cmd /c date ${dateFormat(then, 'YYYY-MM-DD')}`);
  expect(runner.commands[1]).toMatch(/^cmd \/c time \d\d:\d\d:\d\d$/);
  expect(Math.abs(offset()! - left)).toBeLessThan(1500);
  expect(school.requests).toHaveLength(1);
});

it('leaves a clock alone that is two hours off', async () => {
  answer({ headers: { date: inTime(2 * HOUR).toUTCString() } });
  const runner = new ClockRecord();
  await new UpdateNtpDate({ sites, servers: [], runner })._bootstrap();
  expect(runner.commands).toEqual([]);
  expect(offset()).toBeGreaterThan(2 * HOUR - 1500);
});

it('asks the time servers once when no site answers, and nobody after a refusal', async () => {
  const server = await ntpServer(-HOUR);
  const parts = { sites, servers: [server.address], runner: new ClockRecord() };
  answer({ status: 503 });
  await new UpdateNtpDate(parts)._bootstrap();
  expect([school.requests.length, server.asked, offset()]).toEqual([1, 0, undefined]);

  answer({ drop: true });
  await new UpdateNtpDate(parts)._bootstrap();
  expect(new Set(school.requests.map(({ host }) => host)).size).toBe(3);
  expect(server.asked).toBe(6);
  expect(Math.abs(offset()! + HOUR)).toBeLessThan(1500);
});

it.each([
  ['in the past, to a time that may be right', 1, 3, 2],
  ['in the past, but to a time that is wrong as well', 4, 3, 0],
  ['in the past, but not further back', 1, -3, 0],
  ['after its build date', -1, 3, 0],
])('lets time servers set a clock that stands %s', async (_, hoursToBuild, hoursOff, commands) => {
  const server = await ntpServer(hoursOff * HOUR);
  const [runner, builtAt] = [new Scripted(2), Date.now() + hoursToBuild * HOUR];
  answer({ drop: true });
  await new UpdateNtpDate({ sites, servers: [server.address], runner, isMac: false, builtAt })._bootstrap();
  expect(runner.commands).toHaveLength(commands);
  expect(Math.abs(offset()! - (commands ? 0 : hoursOff * HOUR))).toBeLessThan(1500);
});

it('takes the middle one of the answers, and ignores packets that do not answer its question', async () => {
  const [right, wrong, strange, unsure] = await Promise.all([
    ntpServer(1000),
    ntpServer(HOUR),
    ntpServer(HOUR, (packet) => packet.fill(0, 24, 32)),
    ntpServer(HOUR, (packet) => (packet[1] = 0)),
  ]);
  const servers = [right, wrong, right, strange, right, unsure].map(({ address }) => address);
  // On a busy machine, an answer can take a moment.
  expect((await askNtp(servers, 1000)).getTime() - Date.now()).toBeCloseTo(1000, -3);
  await expect(askNtp([strange.address], 100)).rejects.toThrow('no time server answers');
});
