// A page of many files in the client and in a bare browser, and the search for a cloud rule.
import { spawn } from 'node:child_process';
import { X509Certificate, createHash } from 'node:crypto';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { setTimeout as pause } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import { Worker } from 'node:worker_threads';
import { build } from 'esbuild';
import { root } from '../setup.mjs';

const FILES = 300;
const ROUNDS = 5;
const RULES = 5000;
/** Milliseconds to a server out in the net. */
const DISTANCE = 20;

const median = (values) => values.toSorted((one, other) => one - other)[Math.floor(values.length / 2)];

/** Bundles sources, given as the text of a module, to a file. */
async function bundle(contents, outfile) {
  await build({
    stdin: { contents, resolveDir: root, loader: 'ts' },
    outfile,
    bundle: true,
    platform: 'node',
    format: 'esm',
    logLevel: 'error',
    banner: {
      js: `import { createRequire as makeRequire } from 'node:module'; const require = makeRequire(import.meta.url);`,
    },
  });
  return pathToFileURL(outfile);
}

/** Answers commands that are sent as lines or texts of JSON with an id. */
function asker(send, key) {
  const waiting = new Map();
  return {
    ask(command) {
      const id = waiting.size + 1;
      send({ id, ...command });
      return new Promise((done) => waiting.set(id, done));
    },
    answer: (message) => waiting.get(message.id)?.(message[key]),
  };
}

/** The page's own measure, from the first request to the end of its load. */
const measure = `(() => {
  const [load] = performance.getEntriesByType('navigation');
  return { url: location.href, time: load?.loadEventEnd ?? 0 };
})()`;

/** Loads an address with `run`, which runs code in a page, and answers how long it took. */
async function timeLoad(run, url) {
  await run(`location.href = ${JSON.stringify(url)}`);
  for (;;) {
    const state = await run(measure).catch(() => null);
    if (state?.url.startsWith(url) && state.time > 0) return state.time;
    await pause(20);
  }
}

async function openClient(folder, runtimeFile, url) {
  const args = ['--control', '--headless', '--data', join(folder, 'client'), '--runtime', runtimeFile];
  const child = spawn(process.execPath, [join(root, 'dist/client/src/index/main.js'), ...args], {
    env: { ...process.env, KRV_CONFIG_MODE: 'core' },
    stdio: ['pipe', 'pipe', 'ignore'],
  });
  const { ask, answer } = asker((message) => child.stdin.write(`${JSON.stringify(message)}\n`), 'result');
  createInterface(child.stdout).on('line', (line) => {
    if (line.startsWith('{"id"')) answer(JSON.parse(line));
  });
  const { pageId } = await ask({ do: 'open', url });
  return { child, run: (code) => ask({ do: 'run', page: pageId, code }) };
}

async function openBrowser(folder, { port, certificate }, browser) {
  const key = new X509Certificate(certificate).publicKey.export({ type: 'spki', format: 'der' });
  const child = spawn(
    browser,
    [
      '--headless=new',
      '--remote-debugging-pipe',
      `--user-data-dir=${join(folder, 'browser')}`,
      '--no-first-run',
      '--no-proxy-server',
      `--host-resolver-rules=MAP *.test 127.0.0.1:${port}`,
      `--ignore-certificate-errors-spki-list=${createHash('sha256').update(key).digest('base64')}`,
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    ],
    { stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'] },
  );
  const { ask, answer } = asker((message) => child.stdio[3].write(`${JSON.stringify(message)}\0`), 'result');
  let text = '';
  child.stdio[4].on('data', (chunk) => {
    const texts = (text + chunk).split('\0');
    text = texts.pop();
    for (const one of texts) answer(JSON.parse(one));
  });
  const { targetId } = await ask({ method: 'Target.createTarget', params: { url: 'about:blank' } });
  const { sessionId } = await ask({ method: 'Target.attachToTarget', params: { targetId, flatten: true } });
  const run = async (expression) =>
    (await ask({ method: 'Runtime.evaluate', params: { expression, returnByValue: true }, sessionId })).result.value;
  return { child, run };
}

/** Both load the page in turns, so that a busy moment of the machine meets both. */
async function compare(ours, bare, url) {
  const times = [[], []];
  for (let round = 0; round <= ROUNDS; round++) {
    for (const [index, { run }] of [ours, bare].entries()) times[index].push(await timeLoad(run, `${url}?${round}`));
  }
  // The first round fills the browsers' own caches.
  return times.map((all) => Math.round(median(all.slice(1))));
}

/** Microseconds for one address, with many rules and with few. */
async function timeRules(folder, runtimeFile) {
  const file = await bundle(
    `import { parentPort } from 'node:worker_threads';
    import { DoubleCloudCore } from './src/common/network/cloudRules/core';
    const time = (count: number): number => {
      const cfg = Array.from({ length: count }, (_, i) => ({ domain: 'a.test', patterns: ['/part/' + i + '/'] }));
      const text = JSON.stringify([{ cfg }]);
      const core = new DoubleCloudCore(() => text);
      const url = 'https://www.korvani.test/part/' + (count - 1) + '/x?q=1';
      if (!core._replaceRules(url)?.startsWith('https://a.test/')) throw new Error('the rule was not found');
      for (let i = 0; i < 5000; i++) core._replaceRules(url);
      const start = performance.now();
      for (let i = 0; i < 20000; i++) core._replaceRules(url);
      return (performance.now() - start) / 20;
    };
    parentPort!.postMessage([time(${RULES}), time(10)]);`,
    join(folder, 'src/rules.mjs'),
  );
  const worker = new Worker(file, {
    argv: ['--runtime', runtimeFile],
    env: { ...process.env, KRV_CONFIG_MODE: 'core' },
  });
  const [times] = await once(worker, 'message');
  await worker.terminate();
  return times.map((time) => Math.round(time * 10) / 10);
}

const pageOf = (folder) =>
  `<!doctype html>${Array.from({ length: FILES }, (_, i) => `<script async src="${folder}${i}.js"></script>`).join('')}`;
const script = `/*${'x'.repeat(2000)}*/ window.count = (window.count ?? 0) + 1;`;

/** A school with many rules, whose page of many files lies in a module package too, further away. */
async function openSchool(
  { startSchool, modulePackage, packageRoutes, announcement, archivePath, MODULE_PREFIX },
  folder,
) {
  const school = await startSchool({ identityFolder: join(folder, 'school') });
  const files = Object.fromEntries(Array.from({ length: FILES }, (_, i) => [`js/${i}.js`, script]));
  const module = modulePackage('bench', { 'index.html': pageOf('js/'), ...files });
  for (const route of packageRoutes(module)) {
    const delayMs = route.path === archivePath(module) ? 0 : DISTANCE;
    school.answer(route.path, (request) => ({ ...route.answer(request), delayMs }));
  }
  school.answer('/talvik/modules', announcement([module]));
  const val = JSON.stringify({ pcvelkinora: { talvik: { open: true } } });
  school.answer('/sarrow/object/get', { body: { errNo: 0, data: { val } } });
  const cfg = Array.from({ length: RULES }, (_, i) => ({ domain: 'api.korvani.test', patterns: [`/part/${i}/`] }));
  school.answer('/tevconf/cloud/frontreqctrl', { body: { errNo: 0, data: { cfg } } });
  school.answer('/near/', { body: pageOf('/near/file/') });
  school.answer(/\/near\/file\//, { body: script, headers: { 'content-type': 'text/javascript' } });
  return { school, near: school.url('www', '/near/'), far: school.url('static', `${MODULE_PREFIX}/bench/index.html`) };
}

export async function run() {
  const folder = await mkdtemp(join(tmpdir(), 'bench-requests-'));
  const children = [];
  let school;
  try {
    const parts = await import(
      await bundle(
        `export { startSchool } from './school/server';
        export * from './school/services/modulePackages';
        export { findBrowser } from './src/host/shell/browser/find';`,
        join(folder, 'parts.mjs'),
      )
    );
    const open = await openSchool(parts, folder);
    school = open.school;
    const runtimeFile = await school.runtimeFile(folder, { talvikAppId: 'pcvelkinora' });
    const bare = await openBrowser(folder, school, parts.findBrowser(process.env.CLIENT_BROWSER));
    children.push(bare.child);
    const ours = await openClient(folder, runtimeFile, open.near);
    children.push(ours.child);

    const near = await compare(ours, bare, open.near);
    // The package has come when only the page itself is asked for.
    do {
      school.requests.length = 0;
      await timeLoad(ours.run, `${open.far}?${Math.random()}`);
    } while (school.requests.filter(({ url }) => url.includes('/bench/')).length > 1);
    const far = await compare(ours, bare, open.far);
    const [many, few] = await timeRules(folder, runtimeFile);
    return [
      { name: `page of ${FILES} files, passed on`, ours: near[0], beside: near[1], unit: 'ms' },
      { name: `the same from disk, the server ${DISTANCE} ms away`, ours: far[0], beside: far[1], unit: 'ms' },
      { name: `cloud rule for one address, ${RULES} rules beside 10`, ours: many, beside: few, unit: 'µs' },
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
