// Calls of a page and their replies, beside a bare binding of the browser that only echoes.
import { Bench, median, until } from './support.mjs';

const AT_ONCE = 5000;
const IN_TURN = 1000;
const ROUNDS = 5;

/** Runs in a page in which `call(done)` makes a call, and runs `done` when the reply comes. */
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

/** Opens a page of the school in the client. Replies come in the order of the calls. */
async function openClient(bench) {
  const school = await bench.school();
  const { ask, run } = await bench.client(await school.runtimeFile(bench.folder));
  // The client answers pages as soon as it has made its home window.
  await until(async () => (await ask({ do: 'windows' })).some(({ url }) => url.includes('/home')));
  const { pageId } = await ask({ do: 'open', url: school.url('course') });
  await run(
    pageId,
    `waiting = [];
    KCefClient.addEventListener('ReisPC', () => waiting.shift()());
    call = (done) => { waiting.push(done); KCefClient.invokeMethod('isPC'); };
    0`,
  );
  return () => run(pageId, measure);
}

async function openBrowser(bench) {
  const { ask, on, run, sessionId } = await bench.browser(null);
  on(({ method, params }) => {
    if (method !== 'Runtime.bindingCalled') return;
    const expression = `echoed(${JSON.stringify(params.payload)})`;
    void ask({ method: 'Runtime.evaluate', params: { expression }, sessionId });
  });
  await ask({ method: 'Runtime.enable', sessionId });
  await ask({ method: 'Runtime.addBinding', params: { name: 'echo' }, sessionId });
  await run(`
    waiting = [];
    echoed = () => waiting.shift()();
    call = (done) => { waiting.push(done); echo('["isPC",1]'); };
    0`);
  return () => run(measure);
}

export const run = () =>
  Bench.run(async (bench) => {
    const ours = await openClient(bench);
    const bare = await openBrowser(bench);
    // Both take turns, so that a busy moment of the machine affects both. The first round only warms up.
    const figures = { ours: [], beside: [] };
    for (let round = 0; round <= ROUNDS; round++) {
      figures.ours.push(await ours());
      figures.beside.push(await bare());
    }
    const middle = (who, index, digits) =>
      Number(median(figures[who].slice(1).map((round) => round[index])).toFixed(digits));
    const row = (name, unit, index, digits) => ({
      name,
      ours: middle('ours', index, digits),
      beside: middle('beside', index, digits),
      unit,
    });
    return [
      row("a page's calls answered", 'calls/s', 0, 0),
      row('one call and its reply, 99th percentile', 'ms', 1, 2),
    ];
  });
