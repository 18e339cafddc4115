// Calls of a page and their replies, beside a bare binding of the browser whose calls are only echoed.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { pathToFileURL } from 'node:url';
import { build } from 'esbuild';
import { root } from '../setup.mjs';

const AT_ONCE = 5000;
const IN_TURN = 1000;
const ROUNDS = 5;

/** Measures in a page where `call(done)` calls and hears the reply. */
const measure = `(async () => {
  const start = performance.now();
  await Promise.all(Array.from({ length: ${AT_ONCE} }, () => new Promise(call)));
  const rate = (${AT_ONCE} * 1000) / (performance.now() - start);
  const times = [];
  for (let turn = 0; turn < ${IN_TURN}; turn++) {
    const begin = performance.now();
    await new Promise(call);
    times.push(performance.now() - begin);
  }
  return [rate, times.sort((one, other) => one - other)[${IN_TURN} * 0.99]];
})()`;

/** Sends commands with an id and finds the answers. */
function asker(send) {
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

async function openClient(folder, runtimeFile, url) {
  const args = ['--control', '--headless', '--data', join(folder, 'client'), '--runtime', runtimeFile];
  const child = spawn(process.execPath, [join(root, 'dist/client/src/index/main.js'), ...args], {
    env: { ...process.env, KRV_CONFIG_MODE: 'core' },
    stdio: ['pipe', 'pipe', 'ignore'],
  });
  const { ask, answer } = asker((message) => child.stdin.write(`${JSON.stringify(message)}\n`));
  createInterface(child.stdout).on('line', (line) => {
    if (line.startsWith('{"id"')) answer(JSON.parse(line));
  });
  const { pageId } = await ask({ do: 'open', url });
  const run = (code) => ask({ do: 'run', page: pageId, code });
  // Replies come in the order of the calls.
  await run(`
    waiting = [];
    KCefClient.addEventListener('ReisPC', () => waiting.shift()());
    call = (done) => { waiting.push(done); KCefClient.invokeMethod('isPC'); };
    0`);
  return { child, run };
}

async function openBrowser(folder, browser) {
  const child = spawn(
    browser,
    [
      '--headless=new',
      '--remote-debugging-pipe',
      `--user-data-dir=${join(folder, 'browser')}`,
      '--no-first-run',
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    ],
    { stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'] },
  );
  const { ask, answer } = asker((message) => child.stdio[3].write(`${JSON.stringify(message)}\0`));
  let text = '';
  child.stdio[4].setEncoding('utf8').on('data', (chunk) => {
    const texts = (text + chunk).split('\0');
    text = texts.pop();
    for (const message of texts.map((one) => JSON.parse(one))) {
      if (message.method === 'Runtime.bindingCalled') {
        const expression = `echoed(${JSON.stringify(message.params.payload)})`;
        void ask({ method: 'Runtime.evaluate', params: { expression }, sessionId: message.sessionId });
      } else answer(message);
    }
  });
  const { targetId } = await ask({ method: 'Target.createTarget', params: { url: 'about:blank' } });
  const { sessionId } = await ask({ method: 'Target.attachToTarget', params: { targetId, flatten: true } });
  await ask({ method: 'Runtime.enable', sessionId });
  await ask({ method: 'Runtime.addBinding', params: { name: 'echo' }, sessionId });
  const run = async (expression) => {
    const params = { expression, returnByValue: true, awaitPromise: true };
    return (await ask({ method: 'Runtime.evaluate', params, sessionId })).result.value;
  };
  await run(`
    waiting = [];
    echoed = () => waiting.shift()();
    call = (done) => { waiting.push(done); echo('["isPC",1]'); };
    0`);
  return { child, run };
}

const median = (values) => values.toSorted((one, other) => one - other)[Math.floor(values.length / 2)];

export async function run() {
  const folder = await mkdtemp(join(tmpdir(), 'bench-pageApi-'));
  const children = [];
  let school;
  try {
    const parts = join(folder, 'parts.mjs');
    await build({
      stdin: {
        contents: `export { startSchool } from './school/server';
          export { findBrowser } from './src/host/shell/browser/find';`,
        resolveDir: root,
        loader: 'ts',
      },
      outfile: parts,
      bundle: true,
      platform: 'node',
      format: 'esm',
      logLevel: 'error',
      banner: {
        js: `import { createRequire as makeRequire } from 'node:module'; const require = makeRequire(import.meta.url);`,
      },
    });
    const { startSchool, findBrowser } = await import(pathToFileURL(parts));
    school = await startSchool({ identityFolder: join(folder, 'school') });
    const ours = await openClient(folder, await school.runtimeFile(folder), school.url('course'));
    children.push(ours.child);
    const bare = await openBrowser(folder, findBrowser(process.env.CLIENT_BROWSER));
    children.push(bare.child);

    // In turns, so that a busy moment of the machine meets both. The first round only warms up.
    const results = { ours: [], bare: [] };
    for (let round = 0; round <= ROUNDS; round++) {
      results.ours.push(await ours.run(measure));
      results.bare.push(await bare.run(measure));
    }
    const middle = (all, index) => median(all.slice(1).map((figures) => figures[index]));
    const row = (name, unit, index, digits) => ({
      name,
      ours: Number(middle(results.ours, index).toFixed(digits)),
      beside: Number(middle(results.bare, index).toFixed(digits)),
      unit,
    });
    return [
      row('page calls answered, beside a binding that echoes', 'calls/s', 0, 0),
      row('one call and its reply, 99th percentile', 'ms', 1, 2),
    ];
  } finally {
    for (const child of children) {
      child.kill();
      if (child.exitCode === null && child.signalCode === null) await once(child, 'exit');
    }
    await school?.close();
    await rm(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 });
  }
}
