// Loads a page of many files in the client and in a bare browser, and times the search for a cloud rule. For files from the
// network, the bare browser pauses each request, too, and lets it go on at once. No client could decide about requests in
// less time.
import { once } from 'node:events';
import { join } from 'node:path';
import { Worker } from 'node:worker_threads';
import { Bench, bundle, median, until } from './support.mjs';

const FILES = 300;
const ROUNDS = 7;
const RULES = 5000;
/** Milliseconds that a server on the internet takes to answer. */
const DISTANCE = 20;

const script = `/*${'x'.repeat(2000)}*/ window.count = (window.count ?? 0) + 1;`;
const pageOf = (folder) =>
  `<!doctype html>${Array.from({ length: FILES }, (_, i) => `<script async src="${folder}${i}.js"></script>`).join('')}`;

/** The page's own measure, from the first request to the end of its load. */
const measure = `(() => {
  const [load] = performance.getEntriesByType('navigation');
  return load?.loadEventEnd ? [location.href, load.loadEventEnd] : null;
})()`;

/** Loads an address with `run`, which runs code in a page, and returns how long that took. */
async function timeLoad(run, url) {
  await run(`location.href = ${JSON.stringify(url)}`);
  const [, time] = await until(async () => {
    const loaded = await run(measure);
    return loaded?.[0].startsWith(url) && loaded;
  });
  return time;
}

/** Makes the bare browser pause each request until it is told to go on. */
async function pauseRequests({ ask, on, sessionId }) {
  on(({ method, params: { requestId } }) => {
    if (method === 'Fetch.requestPaused')
      void ask({ method: 'Fetch.continueRequest', params: { requestId }, sessionId });
  });
  await ask({ method: 'Fetch.enable', sessionId });
}

/** Both load the page in turns, so that a busy moment of the machine affects both. */
async function compare(runs, url) {
  const times = runs.map(() => []);
  for (let round = 0; round <= ROUNDS; round++) {
    for (const [index, run] of runs.entries()) times[index].push(await timeLoad(run, `${url}?${round}`));
  }
  // The first round fills the browsers' own caches.
  return times.map((all) => Math.round(median(all.slice(1))));
}

/** Serves many cloud rules, a page whose files come at once, and a module package whose files come slowly online. */
async function prepare(bench) {
  const school = await bench.school();
  const { modulePackage, packageRoutes, announcement, archivePath, MODULE_PREFIX } = await bench.parts(
    `export * from './school/services/modulePackages';`,
  );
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

/** Microseconds for one address among many rules, and among few. */
async function timeRules(bench, runtimeFile) {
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
    join(bench.folder, 'src/rules.mjs'),
  );
  const args = ['--runtime', runtimeFile, '--data', join(bench.folder, 'rules')];
  const worker = new Worker(file, { argv: args, env: { ...process.env, KRV_CONFIG_MODE: 'core' } });
  const [times] = await once(worker, 'message');
  await worker.terminate();
  return times.map((time) => Math.round(time * 10) / 10);
}

export const run = () =>
  Bench.run(async (bench) => {
    const { school, near, far } = await prepare(bench);
    const runtimeFile = await school.runtimeFile(bench.folder, { talvikAppId: 'pcvelkinora' });
    const bare = await bench.browser(school);
    const client = await bench.client(runtimeFile);
    const { pageId } = await client.ask({ do: 'open', url: near });
    const ours = (code) => client.run(pageId, code);

    await pauseRequests(bare);
    const passedOn = await compare([ours, bare.run], near);
    await bare.ask({ method: 'Fetch.disable', sessionId: bare.sessionId });
    // As soon as the client uses the package, it asks the school only for the page itself.
    await until(async () => {
      school.requests.length = 0;
      await timeLoad(ours, `${far}?${Math.random()}`);
      return school.requests.filter(({ path }) => path.includes('/bench/')).length === 1;
    });
    const fromDisk = await compare([ours, bare.run], far);
    const rules = await timeRules(bench, runtimeFile);
    return [
      {
        name: `page of ${FILES} files, beside a browser that only pauses each request`,
        ours: passedOn[0],
        beside: passedOn[1],
        unit: 'ms',
        aim: 1.3,
      },
      {
        name: `the same from disk, beside a bare browser ${DISTANCE} ms away from the server`,
        ours: fromDisk[0],
        beside: fromDisk[1],
        unit: 'ms',
      },
      { name: `cloud rule for one address, ${RULES} rules beside 10`, ours: rules[0], beside: rules[1], unit: 'µs' },
    ];
  });
