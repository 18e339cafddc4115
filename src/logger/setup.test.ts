/* eslint-disable no-console -- the hook of the process console is what is tested */
import { existsSync, readFileSync } from 'node:fs';
import { EOL } from 'node:os';
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { memoryData } from '@/data/memoryData';
import { APPInitLog, DoubleCloudLog, feLogger, FeLog, flushLogs, HttpLog, IPCManagerLog } from '@/logger';
import { BackgroundFile } from './backgroundFile';
import { LogBook } from './logBook';
import { LogFile } from './logFile';
import { LOG_PATHS } from './paths';
import { logState } from './state';

const plain = vi.hoisted(() => {
  const { log, error, warn } = console;
  const printed: unknown[][] = [];
  console.log = (...args: unknown[]) => printed.push(args);
  console.error = console.log;
  return { printed, restore: () => Object.assign(console, { log, error, warn }) };
});
afterAll(plain.restore);

const { SIMPLE_LOG_PATH, HTTP_LOG_PATH, FE_LOG_PATH } = LOG_PATHS;
const read = () =>
  [SIMPLE_LOG_PATH, HTTP_LOG_PATH, FE_LOG_PATH].map(({ location }) =>
    readFileSync(location, 'utf8').replaceAll(/\[\d{4}-\d\d-\d\d \d\d:\d\d:\d\d\]/g, '[time]'),
  );

let before: string[];
const writtenSoFar = () => read().map((text, index) => text.slice(before[index].length));
const written = () => flushLogs().then(writtenSoFar);

beforeAll(async () => {
  APPInitLog.info('before the files', { token: 'secret' });
  expect(existsSync(SIMPLE_LOG_PATH.location)).toBe(false);
  expect(plain.printed).toEqual([['APPInit', 'INFO', 'before the files', { token: '***' }]]);
  const { default: setUpLogging } = await import('./setup');
  setUpLogging();
});
beforeEach(async () => {
  await flushLogs();
  before = read();
  plain.printed.length = 0;
});

it('makes the files of the run, with the lines of its first moments', () => {
  expect(before).toEqual([`[time] [INFO][APPInit][__] - "before the files",{"token":"***"}${EOL}`, '', '']);
});

it('writes each category to its file in its layout', async () => {
  memoryData.set('uid', 123456);
  const circle: Record<string, unknown> = {};
  circle.self = circle;
  HttpLog.info('请求成功');
  DoubleCloudLog.warn('a "b"\n', { c: [1, null] }, undefined);
  IPCManagerLog.error(circle);
  APPInitLog.log();
  memoryData.set('uid', 0);
  console.log('LCSManager', 'MARK', 'Base', 1);
  FeLog.debug('x');
  expect(await written()).toEqual([
    [
      '[time] [ERROR][IpcManager][123456] - {"self":"<circular>"}',
      '[time] [INFO][APPInit][123456] - ',
      '[time] [MARK][LCSManager][__] - "Base",1',
      '',
    ].join(EOL),
    [
      '[time] [INFO][HTTP][123456] - "请求成功"',
      '[time] [WARN][DoubleCloud][123456] - "a \\"b\\"\\n",{"c":[1,null]},null',
      '',
    ].join(EOL),
    `[time] [DEBUG][FE] - "x"${EOL}`,
  ]);
});

it('writes the lines of pages at once, and all others a moment later', async () => {
  for (const log of [APPInitLog, HttpLog, FeLog]) log.info('a');
  expect(writtenSoFar().map(Boolean)).toEqual([false, false, true]);
  await expect.poll(() => writtenSoFar().map(Boolean)).toEqual([true, true, true]);
});

it('prints plain console calls, without their secrets', async () => {
  console.log();
  console.log('one text');
  console.log('a', 'LOUD', 1);
  console.error('APPInit', 'INFO', 'x');
  console.log('打开', 'https://school.test/room?token=abcdef&a=1');
  expect(await written()).toEqual(['', '', '']);
  expect(plain.printed).toEqual([
    ['one text'],
    ['a', 'LOUD', 1],
    ['APPInit', 'INFO', 'x'],
    ['打开', 'https://school.test/room?token=***&a=1'],
  ]);
});

it('masks a value that the argument before it names, and no id', async () => {
  APPInitLog.info('new token:', 'abcdef', 'tel', 13812345678, 'cookie错误', 'abcdef', 'lessonId', '13812345678');
  expect((await written())[0]).toContain(
    '"new token:","***","tel","***","cookie错误","abcdef","lessonId","13812345678"',
  );
});

it('cuts a huge line short', async () => {
  const film = 'a '.repeat(500_000);
  APPInitLog.info(film);
  APPInitLog.info({ film });
  // Searching the whole line for secrets would block the client for minutes.
  APPInitLog.info(new Array(1e9));
  const [text] = await written();
  const sizes = [1_000_002, 1_000_011, 9_999_900_006].map((size) => `… (${size} characters)`);
  expect(text.match(/… .*/g)).toEqual(sizes);
  expect(text.length).toBeLessThan(303_000);
});

it('shows only the beginning of a long address', async () => {
  const address = `https://school.test/${'a'.repeat(50_000)}`;
  HttpLog.info(`[${address}] - [200]`, { address });
  const shown = `${address.slice(0, 2008)}…`;
  expect((await written())[1]).toContain(` - "[${shown} - [200]",{"address":"${shown}"}`);
});

it('leaves out debugging lines of pages, if they are one line', async () => {
  const messages = ['[Debug] a', 'b trace', 'debugger', 'my_trace', 'two\nlines of trace', ''];
  for (const message of messages) feLogger('【ROOM BW】', message);
  const lines = (await written())[2].trimEnd().split(EOL);
  expect(lines.map((line) => line.split(' - ')[1])).toEqual([
    '"【ROOM BW】 debugger"',
    '"【ROOM BW】 my_trace"',
    '"【ROOM BW】 two\\nlines of trace"',
    '"【ROOM BW】 "',
  ]);
  logState.allPageLines = true;
  feLogger('x', 'debug');
  expect((await written())[2]).toContain('"x debug"');
});

it('leaves out the levels below INFO in an installed client', async () => {
  const file = new BackgroundFile(SIMPLE_LOG_PATH.location);
  const book = new LogBook({
    threshold: 'INFO',
    files: { simple: file, http: file, fe: new LogFile(FE_LOG_PATH.location) },
  });
  for (const level of ['TRACE', 'DEBUG', 'INFO', 'WARN', 'MARK'] as const) {
    book.write({ time: 0, category: 'x', level, message: '' });
  }
  await book.flush();
  expect((await written())[0].match(/(?<=\] \[)\w+/g)).toEqual(['INFO', 'WARN', 'MARK']);
});
