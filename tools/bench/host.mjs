// The web-view host by itself, beside a bare browser: how fast it loads a page of many small files, which its request
// hook passes on or answers, and how many calls of a page it answers.
import { createServer } from 'node:http';
import { once } from 'node:events';
import { join } from 'node:path';
import { Bench, median, until } from './support.mjs';

const FILES = 300;
const CALLS = 5000;
/**
 * The loop below runs one round more than this, six in all, and the median is taken over the last
 * five.
 */
const ROUNDS = 5;

const script = `/*${'x'.repeat(2000)}*/ window.count = (window.count ?? 0) + 1;`;
/**
 * The page's load event waits for async scripts too, so the measured time covers all the files.
 */
const page = `<!doctype html>${Array.from({ length: FILES }, (_, i) => `<script async src="/file/${i}.js"></script>`).join('')}`;
/**
 * The plain server and the request hook share these answers, so both ways deliver the same bytes.
 * Any path outside `/file/` gets the page, for example `/?3`.
 */
const answer = (path) =>
  path.startsWith('/file/')
    ? { headers: { 'content-type': 'text/javascript' }, body: script }
    : { headers: { 'content-type': 'text/html' }, body: page };

/** Loads an address in a page and returns how long that took, as measured by the page. */
async function load(run, url) {
  await run(`void (location.href = ${JSON.stringify(url)})`);
  // `loadEventEnd` stays 0 until the load event is over, so the expression is falsy while the page
  // loads. The address must differ from that of the page before, or the old page's time would
  // count; the round number in the query sees to that.
  const measure = `location.href === ${JSON.stringify(url)} && performance.getEntriesByType('navigation')[0]?.loadEventEnd`;
  // An evaluation can fail while one page replaces another. That counts as not loaded yet.
  return until(() => run(measure).catch(() => null));
}

/**
 * Returns source text for a page, where `call` is an expression that may use the call's number
 * `n`. All calls start at once: 5000 that finish in 250 ms give 5000 * 1000 / 250 = 20000 calls/s.
 */
const callRate = (call) => `(async () => {
  const start = performance.now();
  await Promise.all(Array.from({ length: ${CALLS} }, (_, n) => ${call}));
  return (${CALLS} * 1000) / (performance.now() - start);
})()`;

export const run = () =>
  Bench.run(async (bench) => {
    const server = createServer((request, response) => {
      const { headers, body } = answer(request.url);
      response.writeHead(200, headers).end(body);
    }).listen(0, '127.0.0.1');
    // Port 0 lets the system choose a free port, which is known only once the server listens.
    await once(server, 'listening');
    bench.closers.push(() => server.close());
    const near = `http://127.0.0.1:${server.address().port}`;

    const { BrowserHost } = await bench.parts(`export { BrowserHost } from './src/shell/host';`);
    const host = new BrowserHost();
    host.app.on('window-all-closed', () => {});
    await host.prepare({ name: 'bench', headless: true, dataDir: join(bench.folder, 'host') });
    bench.closers.push(() => host.closeBrowser());
    host.session.onRequest(({ url }) => {
      const { hostname, pathname } = new URL(url);
      return hostname === 'answered.test' ? { respond: { status: 200, ...answer(pathname) } } : undefined;
    });
    host.messages.handle('echo', (_, value) => value);
    await host.start();
    // This makes `page.invoke` available to the calls that are timed below.
    const scripts = [{ name: 'api', source: 'globalThis.page = client;' }];
    const ours = host.windows.create({ page: { hosts: [near, 'answered.test'], scripts } }).page;
    await ours.load(near);

    const bare = await bench.browser(null);
    await bare.ask({ method: 'Runtime.enable', sessionId: bare.sessionId });
    await bare.ask({ method: 'Runtime.addBinding', params: { name: 'echo' }, sessionId: bare.sessionId });
    // A binding takes a string and returns nothing to the page, so the reply has to be a second
    // message that calls `echoed` there.
    bare.on(({ method, params, sessionId }) => {
      if (method !== 'Runtime.bindingCalled') return;
      const expression = `echoed(${JSON.stringify(params.payload)})`;
      void bare.ask({ method: 'Runtime.evaluate', params: { expression }, sessionId });
    });

    const times = { passed: [], answered: [], beside: [], calls: [], echoes: [] };
    for (let round = 0; round <= ROUNDS; round++) {
      const run = (code) => ours.evaluate(code);
      times.answered.push(await load(run, `https://answered.test/?${round}`));
      times.passed.push(await load(run, `${near}/?${round}`));
      times.calls.push(await run(callRate(`page.invoke('echo', n)`)));
      times.beside.push(await load(bare.run, `${near}/?${round}`));
      // Each load discards the page's globals, so they are set again after it. `echoed` ignores
      // the payload and settles the oldest waiting call, which is enough as each call only needs
      // one reply.
      await bare.run('waiting = []; echoed = () => waiting.shift()(); 0');
      times.echoes.push(await bare.run(callRate(`new Promise((done) => { waiting.push(done); echo(String(n)); })`)));
    }
    // The first round only warms up.
    const middle = (key) => Math.round(median(times[key].slice(1)));
    return [
      { name: `page of ${FILES} files, passed on`, ours: middle('passed'), beside: middle('beside'), unit: 'ms' },
      { name: 'the same, answered by the hook', ours: middle('answered'), beside: middle('beside'), unit: 'ms' },
      { name: 'calls answered', ours: middle('calls'), beside: middle('echoes'), unit: 'calls/s' },
    ];
  });
