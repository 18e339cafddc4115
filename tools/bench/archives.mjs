// Unpacks archives with the client's own threads, beside `unzip` and `tar` with the same files.
import { execFile, fork } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { mkdir, mkdtemp, open, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { build } from 'esbuild';
import { root } from '../setup.mjs';
import { median } from './support.mjs';

/**
 * Spread over forty folders, this gives fifty files in each.
 */
const FILES = 2000;
/**
 * Counts the parts of 1 MB that `writeLarge` writes, so the large file has this many MB.
 */
const SIZE = 500;
const ROUNDS = 5;
const MB = 1024 ** 2;

const execute = promisify(execFile);

/** Writes texts of some kilobytes into forty folders. */
async function writeSmall(folder) {
  // Each call draws a new length, from 200 to 1199 words of at most six characters, so a text has
  // at most about 8 kB.
  const words = () => Array.from({ length: 200 + Math.random() * 1000 }, () => Math.random().toString(36).slice(2, 8));
  for (let number = 0; number < FILES; number++) {
    const place = join(folder, String(number % 40));
    // The numbers 0 to 39 name each folder once, so every folder exists before number 40 comes
    // back to folder 0. The first call also makes `folder` itself.
    if (number < 40) await mkdir(place, { recursive: true });
    await writeFile(join(place, `${number}.txt`), words().join(' '));
  }
}

/** Writes one large file. Half of it can be compressed, as in real course-ware. */
async function writeLarge(folder) {
  await mkdir(folder);
  const file = await open(join(folder, 'large.bin'), 'w');
  // Random bytes hardly shrink, while the repeated text shrinks to almost nothing.
  const part = Buffer.concat([randomBytes(MB / 2), Buffer.alloc(MB / 2, 'course ware ')]);
  for (let number = 0; number < SIZE; number++) {
    // The number replaces the first four bytes, so no two parts are the same. All parts share this
    // one buffer, so each write has to end before the next number goes in.
    part.writeUInt32LE(number);
    await file.write(part);
  }
  await file.close();
}

/** Starts a process that packs and unpacks as the client does. It reports times in ms, and its highest memory in MB. */
async function startWorker(folder) {
  const bundle = { bundle: true, platform: 'node', format: 'esm', logLevel: 'error', absWorkingDir: root };
  // An ES module has no `require`, but CommonJS packages inside the bundle may still call it for
  // Node's built-in modules.
  const banner = {
    js: `import { createRequire as makeRequire } from 'node:module'; const require = makeRequire(import.meta.url);`,
  };
  const source = 'src/common/system/archive/archive.worker.ts';
  // The worker is a bundle of its own, and keeps its source path below `folder`, beside
  // `src/main.mjs`.
  await build({ ...bundle, banner, entryPoints: [source], outfile: join(folder, source.replace('.ts', '.js')) });
  const main = join(folder, 'src/main.mjs');
  // `maxRSS` is in kB and is the peak since the process started, so the reported memory never
  // falls from one job to the next.
  const contents = `
    import { pack, unpack } from './src/common/system/archive';
    process.on('message', async ({ from, to, kind, isPacked }) => {
      const start = performance.now();
      await (isPacked ? unpack : pack)(from, to, { kind });
      process.send({ time: performance.now() - start, memory: process.resourceUsage().maxRSS / 1024 });
    });`;
  // `resolveDir` makes the relative import start from the repository, though the bundle is written
  // to the temporary folder.
  await build({ ...bundle, banner, stdin: { contents, resolveDir: root, loader: 'ts' }, outfile: main });
  const args = ['--runtime', join(root, 'test/support/runtime.json')];
  const child = fork(main, args, { env: { ...process.env, KRV_CONFIG_MODE: 'core' } });
  const ended = once(child, 'exit');
  return {
    child,
    // Answers carry no mark of their job, so a job may be sent only after the one before it has
    // been answered.
    async ask(job) {
      child.send(job);
      const [answer] = await Promise.race([once(child, 'message'), ended]);
      if (typeof answer !== 'object') throw new Error(`no answer to ${JSON.stringify(job)}`);
      return answer;
    },
  };
}

const tools = {
  zip: (archive, folder) => execute('unzip', ['-q', archive, '-d', folder]),
  tar: (archive, folder) => execute('tar', ['-xf', archive, '-C', folder]),
};

async function timeTool(kind, archive, folder) {
  // `tar -C` needs an existing folder. It is made before the clock starts, and making it fails if
  // an earlier result is still there.
  await mkdir(folder);
  const start = performance.now();
  await tools[kind](archive, folder);
  return performance.now() - start;
}

/** Both take turns, so that a busy moment of the machine affects both. The first round only warms up. */
async function compare(worker, folder, kind, archive) {
  const times = { ours: [], beside: [] };
  const out = join(folder, 'out');
  for (let round = 0; round <= ROUNDS; round++) {
    times.ours.push((await worker.ask({ from: archive, to: out, kind, isPacked: true })).time);
    // Both unpack into the same path, so it is emptied after each turn, outside the measured time.
    await rm(out, { recursive: true });
    times.beside.push(await timeTool(kind, archive, out));
    await rm(out, { recursive: true });
  }
  // Six rounds have run, and without the first one the median is taken of five.
  return { ours: Math.round(median(times.ours.slice(1))), beside: Math.round(median(times.beside.slice(1))) };
}

export async function run() {
  const folder = await mkdtemp(join(tmpdir(), 'bench-archives-'));
  let worker;
  try {
    worker = await startWorker(folder);
    const [small, large] = [join(folder, 'small'), join(folder, 'large')];
    await writeSmall(small);
    await writeLarge(large);
    const rows = [];
    const memory = [];
    // The small files have to come first: memory is a peak, so after the large file their figure
    // would include it.
    for (const [from, what] of [
      [small, `${FILES} small files`],
      [large, `one file of ${SIZE} MB`],
    ]) {
      for (const kind of ['zip', 'tar']) {
        const archive = `${from}.${kind}`;
        // The client packs the archive itself, untimed, and then both sides unpack that same
        // archive.
        await worker.ask({ from, to: archive, kind, isPacked: false });
        const tool = kind === 'zip' ? 'unzip' : 'tar';
        rows.push({
          name: `${what} out of a ${kind}, beside ${tool}`,
          ...(await compare(worker, folder, kind, archive)),
        });
      }
      memory.push(
        (await worker.ask({ from: `${from}.tar`, to: join(folder, 'last'), kind: 'tar', isPacked: true })).memory,
      );
    }
    const [few, many] = memory.map(Math.round);
    return [
      ...rows.map((row) => ({ ...row, unit: 'ms' })),
      { name: `most memory after the file of ${SIZE} MB, beside the small ones`, ours: many, beside: few, unit: 'MB' },
    ];
  } finally {
    // The kill is not waited for, so files may still be in use for a moment, and the removal is
    // retried. `worker` is undefined if its start failed.
    worker?.child.kill();
    await rm(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 });
  }
}
