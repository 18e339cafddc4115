/*
 * Runs the ping, route and process helpers against real child processes. Small shell scripts in a
 * temporary folder stand in for the network programs, and that folder comes first on PATH so that
 * they are found by name. A spy on TextDecoder leaves a marker file once output has been decoded,
 * and a script waits for it between pieces, which keeps the pieces from arriving as one.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import { SPI } from '../offered/spi';
import { tryExec, tryExecFile, trySpawn } from './childProcess';
import { ping, tracert } from './probes';

const folder = mkdtempSync(join(tmpdir(), 'programs-'));
const path = process.env.PATH;
beforeAll(() => void (process.env.PATH = `${folder}:${path}`));
afterAll(() => {
  process.env.PATH = path;
  rmSync(folder, { recursive: true });
});

/** There once a piece has been read: the next one would be taken for a part of it otherwise. */
const read = join(folder, 'read');

/**
 * The original decode is taken before the spy replaces it; fetched inside the mock, it would be
 * the mock itself and recurse.
 */
function noteReading(): void {
  // eslint-disable-next-line @typescript-eslint/unbound-method -- it is called with its decoder below
  const { decode } = TextDecoder.prototype;
  vi.spyOn(TextDecoder.prototype, 'decode').mockImplementation(function (this: TextDecoder, ...args) {
    writeFileSync(read, '');
    return decode.apply(this, args);
  });
}

/** A program that writes these pieces, in the code page of the Chinese console, and then ends. */
function program(name: string, pieces: readonly Buffer[], code = 0): void {
  rmSync(read, { force: true });
  // Octal escapes carry bytes that are not valid UTF-8 through the script text: 0xcd becomes \315.
  // A short escape such as \12 cannot swallow a digit, since a backslash or the closing quote
  // follows.
  const writes = pieces.map((piece) => `printf '${[...piece].map((byte) => `\\${byte.toString(8)}`).join('')}'`);
  writeFileSync(
    join(folder, name),
    `#!/bin/sh\n${writes.join(`\nuntil [ -e ${read} ]; do sleep 0.01; done\n`)}\nexit ${code}\n`,
    { mode: 0o755 },
  );
}

// "统计信息", "丢失", "平均" and "跟踪完成" in code page 936.
const STATISTICS = Buffer.from('cdb3bcc6d0c5cfa2', 'hex');
const LOST = Buffer.from('b6aacaa7', 'hex');
const AVERAGE = Buffer.from('c6bdbef9', 'hex');
const TRACED = Buffer.from('b8fad7d9cdeab3c9', 'hex');
const bytes = (...parts: (string | Buffer)[]) => Buffer.concat(parts.map((part) => Buffer.from(part as string)));

/**
 * Without blanks, the part read is "统计信息:丢失=1(10%丢失)平均=23ms" for 10 and 23. The address in front
 * matters, because readStatistics ignores a heading at position 0.
 */
const statistics = (lost: string, average?: string) =>
  bytes(
    '1.2.3.4 Ping ',
    STATISTICS,
    ':\r\n ',
    LOST,
    ` = 1 (${lost}% `,
    LOST,
    ')\r\n',
    ...(average ? [AVERAGE, ` = ${average}ms`] : []),
  );

describe('programs that look at the network', () => {
  beforeEach(noteReading);
  afterEach(() => void vi.restoreAllMocks());

  const whole = statistics('10', '23');
  // The heading starts at byte 13, so a cut at 14 splits its first two-byte character, which only
  // a streaming decoder can rejoin. Loss is read whatever the exit code, so a failed ping still
  // reports 100.
  test.each<[string, Buffer[], number, object]>([
    ['loss and average', [whole], 0, { time: 23, lost: 10, success: true }],
    ['pieces cut inside a character', [whole.subarray(0, 14), whole.subarray(14)], 0, { time: 23, lost: 10 }],
    ['everything lost', [statistics('100')], 1, { time: 0, lost: 100, success: false }],
    ['another language', [bytes('10 packets, (0% loss), avg = 3ms')], 0, { time: 0, lost: 0, success: true }],
  ])('ping: %s', async (_, pieces, code, expected) => {
    program('ping', pieces, code);
    expect(await ping('www.school.test')).toMatchObject({ host: 'www.school.test', ...expected });
    expect(await SPI.pingCheck('www.school.test')).toMatchObject(expected);
  });

  // Only the piece holding the closing phrase counts. Had the first two pieces merged, they would
  // read "19ms12ms跟踪完成" without blanks and give "19ms" instead of "12ms".
  test.each<[string, Buffer[], string | null]>([
    ['the last piece begins with a time', [bytes('1  9 ms\r\n'), bytes(' 12 ms\r\n', TRACED)], '12ms'],
    ['it begins with something else', [bytes('a 12 ms ', TRACED)], null],
    ['it never comes to an end', [bytes('12 ms')], null],
  ])('route: %s', async (_, pieces, expected) => {
    program('traceroute', pieces);
    expect(await tracert('www.school.test')).toBe(expected);
  });

  test('the whole route is what its program has written, also when it fails', async () => {
    program('traceroute', [bytes('1  9 ms\r\n', TRACED)], 1);
    expect(await SPI.traceRoutes('www.school.test')).toBe('1  9 ms\r\n跟踪完成');
    // Node throws on an argument with a null byte before any program starts.
    expect(await SPI.traceRoutes('\0')).toBe('tracert出错');
  });
});

describe('programs that pages start', () => {
  test('their output holds nothing up, and what goes wrong later is nobody’s matter', async () => {
    const file = join(folder, 'written');
    // Three million bytes are more than a pipe holds, so if nobody drained the output, head would
    // block and "done" would never be written.
    const write = `head -c 3000000 /dev/zero; printf done > ${file}`;
    expect(await trySpawn('sh', ['-c', write])).toEqual({ status: 0, message: '' });
    await expect.poll(() => readFileSync(file, 'utf8')).toBe('done');
    expect(await tryExec(`printf again > ${file}`)).toEqual({ status: 0, message: '' });
    await expect.poll(() => readFileSync(file, 'utf8')).toBe('again');
    expect(await trySpawn('no-such-program')).toEqual({ status: 0, message: '' });
    // An empty name makes spawn throw at once, whereas a program that does not exist is reported
    // later by an event, too late for the status.
    expect(await trySpawn('')).toMatchObject({ status: 1 });
  });

  test('a file is run to its end, for five seconds at most', async () => {
    program('good', [Buffer.alloc(10)]);
    program('bad', [], 3);
    // With exec, sleep replaces the shell, so killing the process leaves no child behind that
    // holds the output open.
    writeFileSync(join(folder, 'long'), '#!/bin/sh\nexec sleep 60\n', { mode: 0o755 });
    const run = async (name: string) => (await tryExecFile(join(folder, name))).status;
    expect(await Promise.all(['good', 'bad', 'missing'].map(run))).toEqual([0, 1, 1]);
    // Faked only now, since the runs above need real time. The limit's timer must be set within
    // the call to run, before the clock moves.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    const long = run('long');
    vi.advanceTimersByTime(5000);
    vi.useRealTimers();
    expect(await long).toBe(1);
  });
});
