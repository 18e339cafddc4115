// What tracking costs a page with a thousand watched elements: how long its main thread is busy, at rest and scrolling.
import { build } from 'esbuild';
import { root } from '../setup.mjs';
import { Bench, median, pause, until } from './support.mjs';

const ELEMENTS = 1000;
const SECONDS = 2;
const ROUNDS = 3;

/**
 * `act` is also the last part of the page's path, so the page at `/cards/view` falls under the
 * `view` rule alone.
 */
const ruleOf = (act) => ({ et: 'viewShow', eid: 'card', ps: [`/cards/${act}`], cds: [], fs: [], ln: act, act });
const cards = '<p class="card">一张卡片</p>'.repeat(ELEMENTS);
const start = `<script src="/tracking.js"></script>
  <script>sdk.tracking.config({ zpID: 'BENCH', logH5Flag: true }); sdk.tracking.init()</script>`;

export const run = () =>
  Bench.run(async (bench) => {
    const entryPoints = [`${root}/app/preload/velk-win-page/sdk/tracking/index.ts`];
    // As an `iife` with a global name, the bundle gives the page's inline script its `sdk` without
    // a module loader.
    const { outputFiles } = await build({ entryPoints, bundle: true, write: false, format: 'iife', globalName: 'sdk' });
    const school = await bench.school();
    const headers = { 'access-control-allow-origin': '*', 'access-control-allow-headers': '*' };
    const fileName = school.url('static', '/stats/cards');
    // Any other path under `/stats/` is answered with the address of the rules, and `/stats/cards`
    // with the rules themselves.
    school.answer(/\/stats\//, ({ path }) => ({
      headers,
      body: path === '/stats/cards' ? { rules: ['vision', 'view'].map(ruleOf) } : { fileName, md5: '1' },
    }));
    school.answer('/tracking.js', { body: outputFiles[0].text, headers: { 'content-type': 'text/javascript' } });
    // `/cards/` gets the same elements without the scripts, which makes it the page to compare
    // with.
    school.answer({ path: /^\/cards/ }, ({ path }) => ({
      body: `<!doctype html>${cards}${path === '/cards/' ? '' : start}`,
    }));
    const { ask, run, sessionId } = await bench.browser(school);
    // Uses the thread's own clock. Real time would include the time in which other programs have the processor.
    await ask({ method: 'Performance.enable', params: { timeDomain: 'threadTicks' }, sessionId });

    // The metric is a running total in seconds, so only the difference of two readings means
    // anything.
    async function busyTime() {
      const { metrics } = await ask({ method: 'Performance.getMetrics', sessionId });
      return metrics.find(({ name }) => name === 'TaskDuration').value * 1000;
    }

    async function busyPerSecond() {
      const figures = [];
      for (let round = 0; round < ROUNDS; round++) {
        const before = await busyTime();
        await pause(SECONDS * 1000);
        // 30 ms of work within the 2 seconds count as 15 ms/s.
        figures.push(((await busyTime()) - before) / SECONDS);
      }
      return Number(median(figures).toFixed(1));
    }

    /** Opens the page, and waits until so many views have been reported. */
    async function open(act, views) {
      await ask({ method: 'Page.navigate', params: { url: school.url('www', `/cards/${act}`) }, sessionId });
      // The path is checked too, since the page before this one may still be there and is complete
      // as well.
      await until(() => run(`document.readyState === "complete" && location.pathname === "/cards/${act}"`));
      // Each `act` is opened once, so reports of an earlier page do not count. With 0 views this
      // passes at once.
      await until(() => school.requests.filter(({ query }) => query.name === act).length >= views);
      await pause(1000);
    }

    async function scrolling() {
      // The timer runs until the next navigation, so a page must be measured at rest before it is
      // scrolled.
      await run('setInterval(() => scrollBy(0, 5), 16)');
      return busyPerSecond();
    }

    await open('', 0);
    const [resting, scrolled] = [await busyPerSecond(), await scrolling()];
    const row = (when, ours, beside) => ({
      name: `main thread busy with ${ELEMENTS} watched elements, ${when}`,
      ours,
      beside,
      unit: 'ms/s',
    });
    await open('vision', 1);
    const repeated = [row('at rest', await busyPerSecond(), resting), row('scrolling', await scrolling(), scrolled)];
    // Waits for a report from every element, so that the figure shows what tracking costs
    // afterwards.
    await open('view', ELEMENTS);
    return [...repeated, row('each reported once', await busyPerSecond(), resting)];
  });
