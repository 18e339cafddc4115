/*
 * Checks that BackgroundFile loses, doubles and reorders no line when its folder is blocked, when
 * the file is full and when the process ends. The first two tests use the class directly in a
 * temporary folder. The last one bundles a small program around the real logger and runs it in a
 * child process, since only a real exit shows what is left in the file.
 */
import { execFile } from 'node:child_process';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { build } from 'esbuild';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { BackgroundFile } from './backgroundFile';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'log-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

it('keeps lines until they can be written, whatever happens to its folder', async () => {
  const path = join(folder, 'log', 'simple.log');
  const file = new BackgroundFile(path);
  // A folder at the file's own path makes opening fail. The flush still resolves, keeps "a" and
  // sets the retry timer, which later writes both lines.
  mkdirSync(path, { recursive: true });
  file.append('a\n');
  await file.flush();
  file.append('课\n');
  rmSync(join(folder, 'log'), { recursive: true });
  await expect.poll(() => readFileSync(path, 'utf8')).toBe('a\n课\n');
});

it('puts a full file aside before the next lines', async () => {
  const path = join(folder, 'simple.log');
  const file = new BackgroundFile(path, { size: 4, files: 1 });
  for (const line of ['a\n', 'b\n', 'c\n']) {
    file.append(line);
    // The size is checked once per write, not per line. Without this flush, all three lines would
    // go into one file together.
    await file.flush();
  }
  expect([path, `${path}.1`].map((one) => readFileSync(one, 'utf8'))).toEqual(['c\n', 'a\nb\n']);
});

it('has every line in its file once and in order, even if the process ends in the middle of a write', async () => {
  const program = join(folder, 'src/writer.mjs');
  // STEP chooses the moment of the exit: before a write begins, right after it has begun, or when
  // its bytes are written but the text still counts as waiting. In the last case the program just
  // runs out of work. Replacing `write` on the prototype reaches the handle that the logger opens
  // itself. The exit handler logs one more line and then prints the count.
  const contents = `
    import { open } from 'node:fs/promises';
    import { flushLogs, HttpLog } from '@/logger';
    import setUpLogging from '@/logger/setup';
    setUpLogging();
    let lines = 0;
    const log = () => HttpLog.info('课', lines++);
    process.on('exit', () => { log(); process.stdout.write(String(lines)); });
    const end = () => { log(); process.exit(); };
    const files = Object.getPrototypeOf(await open(process.argv[1]));
    const { write } = files;
    for (let turn = 0; turn < 500; turn++) {
      log();
      if (turn % 7 === 0) flushLogs();
      await new Promise(setImmediate);
    }
    await flushLogs();
    log();
    if (process.env.STEP === 'waiting') end();
    if (process.env.STEP === 'begun') files.write = function (...args) { write.apply(this, args); end(); };
    if (process.env.STEP === 'done') files.write = function (...args) { return write.apply(this, args).then(end); };
    if (process.env.STEP !== 'by itself') await flushLogs();`;
  // The bundle is an ES module, which has no `require` of its own, but bundled CommonJS code may
  // call it.
  const banner = { js: "import { createRequire } from 'node:module'; const require = createRequire(import.meta.url);" };
  const stdin = { contents, resolveDir: process.cwd() };
  await build({ stdin, banner, bundle: true, platform: 'node', format: 'esm', outfile: program });
  for (const STEP of ['waiting', 'begun', 'done', 'by itself']) {
    const home = join(folder, STEP);
    // Each step gets its own home folder, so that its http.log is the only one found there.
    const env = { ...process.env, STEP, HOME: home, XDG_CONFIG_HOME: home, APPDATA: home };
    const args = [program, '--runtime', 'test/support/runtime.json'];
    const { stdout } = await promisify(execFile)(process.execPath, args, { env });
    const [name] = readdirSync(home, { recursive: true, encoding: 'utf8' }).filter((one) => one.endsWith('http.log'));
    const numbers = readFileSync(join(home, name), 'utf8').trimEnd().split('\n');
    // A line ends with "课",7 for the eighth call, so the part after the comma is its number. If
    // the program prints 502, the file must hold exactly 0 to 501.
    expect(
      numbers.map((line) => Number(line.split('"课",')[1])),
      STEP,
    ).toEqual([...Array(Number(stdout.split('\n').at(-1))).keys()]);
  }
}, 60_000);
