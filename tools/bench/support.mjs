// What the measurements share: the built client, a bare browser, and a demo school for both.
import { spawn } from 'node:child_process';
import { X509Certificate, createHash } from 'node:crypto';
import { once } from 'node:events';
import { cp, mkdtemp, readFile, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { createInterface } from 'node:readline';
import { setTimeout as pause } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import { build } from 'esbuild';
import { node } from '../build.mjs';
import { layOutClient } from '../package.mjs';
import { root } from '../setup.mjs';

export { pause };

export const median = (values) => values.toSorted((one, other) => one - other)[Math.floor(values.length / 2)];

/** Bundles a module, given as text, into a file and returns the file's address. */
export async function bundle(contents, outfile) {
  await build({ ...node, stdin: { contents, resolveDir: root, loader: 'ts' }, outfile, write: true, sourcemap: false });
  return pathToFileURL(outfile);
}

/** Sends commands with an id and finds their answers. */
export function asker(send) {
  const waiting = new Map();
  let last = 0;
  return {
    ask: (command) =>
      new Promise((done) => {
        waiting.set(++last, done);
        send({ id: last, ...command });
      }),
    answer({ id, result }) {
      waiting.get(id)?.(result);
      waiting.delete(id);
    },
  };
}

/** A shell joins the group before it becomes the program. */
const JOIN = 'echo $$ > "$0/cgroup.procs" && exec "$@"';

/** Numbers the bundles, since Node.js loads a module only once for each name. */
let lastPart = 0;

/** One measurement with its folder, processes and school, which end together with it. */
export class Bench {
  children = [];
  closers = [];
  /** The folder of a group of processes (`support/halfCore.mjs`) that browsers and clients join as they start. */
  group;

  static async run(work) {
    const bench = new Bench();
    bench.folder = await mkdtemp(join(tmpdir(), 'bench-'));
    try {
      return await work(bench);
    } finally {
      for (const child of bench.children) {
        if (child.exitCode !== null || child.signalCode !== null) continue;
        child.kill('SIGKILL');
        await once(child, 'exit');
      }
      for (const close of bench.closers) await close();
      await rm(bench.folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 });
    }
  }

  spawn(exe, args, options) {
    const child = this.group ? spawn('sh', ['-c', JOIN, this.group, exe, ...args], options) : spawn(exe, args, options);
    this.children.push(child);
    return child;
  }

  /** Runs work that uses the client's modules in this process, without showing their log. */
  static async quietly(work) {
    const { log } = console;
    console.log = () => {};
    try {
      return await work();
    } finally {
      console.log = log;
    }
  }

  /** Imports parts of the client's sources. `exports` is the text of the export statements that name them. */
  async parts(exports) {
    // The bundle lies beside the built client, where the host looks for its pages' scripts.
    const file = join(root, 'dist', `bench-${process.pid}`, `src/parts-${++lastPart}.mjs`);
    this.closers.push(() => rm(join(root, 'dist', `bench-${process.pid}`), { recursive: true, force: true }));
    return import(await bundle(exports, file));
  }

  /** Starts a demo school. Its home page is a plain trial page, unless the home application is asked for. */
  async school({ homeApplication = false } = {}) {
    const { startSchool, startTrialSchool } = await this.parts(
      `export { startSchool } from './school/server'; export { startTrialSchool } from './test/support/trial/school';`,
    );
    const school = await (homeApplication ? startSchool : startTrialSchool)({
      identityFolder: join(this.folder, 'school'),
    });
    this.closers.push(() => school.close());
    return school;
  }

  /** Starts the client as pupils have it, since a run from the source tree would also print a detailed log. */
  async client(runtimeFile, { data = join(this.folder, 'client'), args = [] } = {}) {
    const all = ['--control', '--headless', '--data', data, '--runtime', runtimeFile, ...args];
    this.installed ??= layOutClient({ runtime: runtimeFile, folder: join(this.folder, 'installed') });
    const { exe, main } = await this.installed;
    const startedAt = Date.now();
    const child = this.spawn(exe, [main, ...all], { stdio: ['pipe', 'pipe', 'ignore'] });
    const { ask, answer } = asker((message) => child.stdin.write(`${JSON.stringify(message)}\n`));
    createInterface(child.stdout).on('line', (line) => {
      if (line.startsWith('{"id"')) answer(JSON.parse(line));
    });
    return { child, ask, startedAt, run: (page, code) => ask({ do: 'run', page, code }) };
  }

  /** Starts a bare browser with one page. If `school` is given, the browser finds and trusts the demo school. */
  async browser(school, { profile = join(this.folder, 'browser'), url = 'about:blank' } = {}) {
    const { findBrowser } = await this.parts(`export { findBrowser } from './src/shell/browser/find';`);
    const startedAt = Date.now();
    const child = this.spawn(
      findBrowser(process.env.CLIENT_BROWSER).path,
      [
        '--headless=new',
        '--remote-debugging-pipe',
        `--user-data-dir=${profile}`,
        '--no-first-run',
        '--no-proxy-server',
        '--disable-background-networking',
        ...(school ? trusting(school) : []),
        ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
      ],
      { stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'] },
    );
    const listeners = [];
    const { ask, answer } = asker((message) => child.stdio[3].write(`${JSON.stringify(message)}\0`));
    let text = '';
    child.stdio[4].setEncoding('utf8').on('data', (chunk) => {
      const texts = (text + chunk).split('\0');
      text = texts.pop();
      for (const message of texts.map((one) => JSON.parse(one))) {
        if (message.method) for (const listener of listeners) listener(message);
        else answer(message);
      }
    });
    const { targetId } = await ask({ method: 'Target.createTarget', params: { url } });
    const { sessionId } = await ask({ method: 'Target.attachToTarget', params: { targetId, flatten: true } });
    const run = async (expression) => {
      const params = { expression, returnByValue: true, awaitPromise: true };
      return (await ask({ method: 'Runtime.evaluate', params, sessionId }))?.result?.value;
    };
    return { child, ask, run, sessionId, startedAt, on: (listener) => listeners.push(listener) };
  }
}

function trusting({ port, certificate }) {
  const key = new X509Certificate(certificate).publicKey.export({ type: 'spki', format: 'der' });
  return [
    `--host-resolver-rules=MAP *.test 127.0.0.1:${port}`,
    `--ignore-certificate-errors-spki-list=${createHash('sha256').update(key).digest('base64')}`,
  ];
}

/** Calls `question` until it returns something, and returns that. */
export async function until(question, limitMs = 30_000, everyMs = 20) {
  for (const end = Date.now() + limitMs; Date.now() < end; await pause(everyMs)) {
    const answer = await question();
    if (answer) return answer;
  }
  throw new Error(`not within ${limitMs} ms: ${question}`);
}

/** For profiles: each start gets a copy of one that has been used before. */
export const copyFolder = (from, to) => cp(from, to, { recursive: true });

/**
 * The same for a client's data, without its browser's caches: the client deletes these some seconds after its end,
 * perhaps while they are being copied.
 */
export const copyClient = (from, to) =>
  cp(from, to, { recursive: true, filter: (path) => !/^(Code )?Cache(\.old)?$/.test(basename(path)) });

/** Memory of the client's main process and the browser's in MB, without that of the pages. */
export async function memoryOf(client) {
  const stats = await Promise.all(
    (await readdir('/proc'))
      .filter((name) => /^\d+$/.test(name))
      .map((pid) =>
        Promise.all(['status', 'cmdline'].map((file) => readFile(`/proc/${pid}/${file}`, 'utf8'))).catch(() => []),
      ),
  );
  const isOurs = ([status = '', command = '']) =>
    status.includes(`\nPid:\t${client}\n`) ||
    (status.includes(`\nPPid:\t${client}\n`) && command.includes('remote-debugging-pipe'));
  const sizes = stats.filter(isOurs).map(([status]) => Number(/VmRSS:\s+(\d+)/.exec(status)[1]));
  return sizes.reduce((sum, size) => sum + size, 0) / 1024;
}
