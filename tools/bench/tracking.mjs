// What tracking costs a page with a thousand watched elements: its main thread's busy time, at rest and in a slow scroll.
import { build } from 'esbuild';
import { root } from '../setup.mjs';
import { Bench, median, pause, until } from './support.mjs';

const ELEMENTS = 1000;
const SECONDS = 3;
const ROUNDS = 3;

const rule = { et: 'viewShow', eid: 'card', ps: ['/cards'], cds: [], fs: [], ln: 'CARD', act: 'vision' };
const cards = '<p class="card">一张卡片</p>'.repeat(ELEMENTS);
const start = `<script src="/tracking.js"></script>
  <script>sdk.tracking.config({ zpID: 'BENCH', logH5Flag: true }); sdk.tracking.init()</script>`;

export const run = () =>
  Bench.run(async (bench) => {
    const entryPoints = [`${root}/app/preload/velk-win-page/sdk/tracking/index.ts`];
    const { outputFiles } = await build({ entryPoints, bundle: true, write: false, format: 'iife', globalName: 'sdk' });
    const school = await bench.school();
    const headers = { 'access-control-allow-origin': '*', 'access-control-allow-headers': '*' };
    const fileName = school.url('static', '/stats/cards');
    school.answer(/\/stats\//, ({ path }) => ({
      headers,
      body: path === '/stats/cards' ? { rules: [rule] } : { fileName, md5: '1' },
    }));
    school.answer('/tracking.js', { body: outputFiles[0].text, headers: { 'content-type': 'text/javascript' } });
    school.answer('/cards', ({ query }) => ({ body: `<!doctype html>${cards}${query.tracked ? start : ''}` }));
    const { ask, run, sessionId } = await bench.browser(school);
    await ask({ method: 'Performance.enable', sessionId });

    async function busyTime() {
      const { metrics } = await ask({ method: 'Performance.getMetrics', sessionId });
      return metrics.find(({ name }) => name === 'TaskDuration').value * 1000;
    }

    async function busyPerSecond() {
      const figures = [];
      for (let round = 0; round < ROUNDS; round++) {
        const before = await busyTime();
        await pause(SECONDS * 1000);
        figures.push(((await busyTime()) - before) / SECONDS);
      }
      return Number(median(figures).toFixed(1));
    }

    async function measure(query) {
      await ask({ method: 'Page.navigate', params: { url: school.url('www', `/cards${query}`) }, sessionId });
      await until(() => run('document.readyState === "complete" && location.pathname === "/cards"'));
      if (query) await school.waitFor(/name=CARD/);
      await pause(1000);
      const resting = await busyPerSecond();
      await run('setInterval(() => scrollBy(0, 5), 16)');
      return [resting, await busyPerSecond()];
    }

    const [beside, ours] = [await measure(''), await measure('?tracked=1')];
    return ['at rest', 'scrolling'].map((when, n) => ({
      name: `main thread busy with ${ELEMENTS} watched elements, ${when}`,
      ours: ours[n],
      beside: beside[n],
      unit: 'ms/s',
    }));
  });
