// Makes, loads and ends twenty views of a room window, beside the same frames without the client. Measures the way into
// a class, from the home page's call to the room's first picture, beside the same page in a new bare window. And
// compares the client's memory after ten classes and after fifty.
import { Bench, median, memoryOf, pause, until } from './support.mjs';
import { openWindow } from './support/window.mjs';

const VIEWS = 20;
const ROUNDS = 3;
const ENTRIES = 7;
const CLASSES = 50;
/** The number of classes after which the client and the browser have warmed up. */
const WARM = 10;
/** The longest that a start may take. Usually it takes seconds, but the machine may be busy. */
const START_MS = 120_000;

/** Each address is a site of its own, so that the bare frames have a process each, like the views. */
const addresses = Array.from({ length: VIEWS }, (_, index) => `https://view-${index}.test/`);

const makeFrames = `(async () => {
  window.bare = ${JSON.stringify(addresses)}.map((src) =>
    Object.assign(document.createElement('controlledframe'), { partition: 'persist:client', src }));
  const loaded = bare.map((frame) => new Promise((done) => frame.addEventListener('loadstop', done, { once: true })));
  document.body.append(...bare);
  await Promise.all(loaded);
})()`;
const removeFrames = 'for (const frame of bare) frame.remove()';

async function measure(bench) {
  const { BrowserViewManager, host, window, inWindow } = await openWindow(
    bench,
    `export { BrowserViewManager } from './src/common/application/windows/views/BrowserViewManager';`,
  );
  const manager = new BrowserViewManager(window);

  const times = { create: [], destroy: [], createBare: [], destroyBare: [] };
  const time = async (name, work) => {
    const start = performance.now();
    await work();
    times[name].push(performance.now() - start);
  };
  for (let round = 0; round <= ROUNDS; round++) {
    await time('create', async () => {
      const views = addresses.map((url) => manager.createBrowserView({ name: url, url }));
      const pages = views.map(({ id }) => host.windows.pageById(id));
      await Promise.all(pages.map((page) => new Promise((done) => page.once('load-finished', done))));
    });
    await time('destroy', async () => {
      manager.destroyAllBrowserView();
      // The window answers this after it has done everything that it was told before.
      await inWindow('0');
    });
    await time('createBare', () => inWindow(makeFrames));
    await time('destroyBare', () => inWindow(removeFrames));
  }
  // The first round only warms up.
  const middle = (name) => Math.round(median(times[name].slice(1)));
  return [
    { name: `${VIEWS} views made and loaded`, ours: middle('create'), beside: middle('createBare'), unit: 'ms' },
    { name: `${VIEWS} views ended`, ours: middle('destroy'), beside: middle('destroyBare'), unit: 'ms' },
  ];
}

/** The time of the page's first picture, or 0 if it has none yet. */
const FIRST_PICTURE = `(() => {
  const [paint] = performance.getEntriesByName('first-paint');
  return paint ? performance.timeOrigin + paint.startTime : 0;
})()`;

async function measureClasses(bench) {
  const school = await bench.school();
  const client = await bench.client(await school.runtimeFile(bench.folder));
  const windows = () => client.ask({ do: 'windows' });
  const home = await until(
    async () => (await windows())?.find(({ url, title }) => title && url.includes('/home')),
    START_MS,
  );
  const url = school.url('course', '/classroom/room?lessonId=1&courseId=1');
  const call = `KCefClient.invokeMethod('GoClassRoom', ${JSON.stringify(JSON.stringify({ enter: url }))})`;

  const enter = async () => {
    const start = await client.run(home.pageId, `(() => { ${call}; return Date.now(); })()`);
    const room = await until(async () => (await windows()).find(({ url }) => url.includes('/classroom/')));
    const picture = await until(() => client.run(room.pageId, FIRST_PICTURE));
    await until(async () => !(await windows()).some(({ id, visible }) => id === home.id && visible));
    await client.run(room.pageId, 'void ZI2Dodeve.invokeMethod.exitClassRoom()');
    await until(async () => (await windows()).length === 1);
    return picture - start;
  };
  const bare = await bench.browser(school);
  const enterBare = async () => {
    const start = Date.now();
    const { targetId } = await bare.ask({ method: 'Target.createTarget', params: { url, newWindow: true } });
    const { sessionId } = await bare.ask({ method: 'Target.attachToTarget', params: { targetId, flatten: true } });
    const params = { expression: FIRST_PICTURE, returnByValue: true };
    const ask = async () => (await bare.ask({ method: 'Runtime.evaluate', params, sessionId }))?.result?.value;
    const picture = await until(ask);
    await bare.ask({ method: 'Target.closeTarget', params: { targetId } });
    return picture - start;
  };

  const times = { ours: [], beside: [] };
  const memory = [];
  for (let round = 1; round <= CLASSES; round++) {
    const time = await enter();
    if (round > 1 && round <= ENTRIES + 1) {
      times.ours.push(time);
      times.beside.push(await enterBare());
    }
    if (round === WARM || round === CLASSES) {
      await pause(2000);
      memory.push(Math.round(await memoryOf(client.child.pid)));
    }
  }
  const [ours, beside] = [times.ours, times.beside].map((all) => Math.round(median(all)));
  return [
    { name: 'from the call to the first picture of the room', ours, beside, unit: 'ms', aim: 1.4 },
    {
      name: `memory after ${CLASSES} classes, beside that after ${WARM}`,
      ours: memory[1],
      beside: memory[0],
      unit: 'MB',
    },
  ];
}

export const run = () =>
  Bench.quietly(async () => [...(await Bench.run(measure)), ...(await Bench.run(measureClasses))]);
