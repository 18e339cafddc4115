// The home application: the time from the start to the signed-in first page, the size of the scripts that this page
// loads, and the memory after many changes of route.
import { once } from 'node:events';
import { join } from 'node:path';
import { Bench, copyFolder, median, pause, until } from './support.mjs';

const ROUNDS = 3;
const CHANGES = 200;
const ROUTES = [
  '/study-center',
  '/study-center/calendar',
  '/course-detail?courseId=710',
  '/my',
  '/about-us',
  '/program',
];

/** Whether the first page has all its answers, and shows them to a pupil who is signed in. */
const usable = `(() => {
  const answers = performance.getEntriesByType('resource').filter(({ initiatorType }) => initiatorType === 'xmlhttprequest');
  const needed = ['userinfodetail', 'expandentrance', 'worklist'].map((path) => answers.find(({ name }) => name.includes(path)));
  const isShown = document.querySelector('.left-nav') && !window._loading && localStorage.is_login;
  return Boolean(isShown) && needed.every(Boolean);
})()`;

/** The text of all scripts that the page has loaded. */
const scripts = `Promise.all(performance.getEntriesByType('resource').filter(({ name }) => name.endsWith('.js'))
  .map(async ({ name }) => (await fetch(name)).text())).then((texts) => texts.join(''))`;

const visit = (count) => `(async () => {
  const { $router } = document.getElementById('app').__vue_app__.config.globalProperties;
  for (let n = 0; n < ${count}; n++) {
    await $router.replace(${JSON.stringify(ROUTES)}[n % ${ROUTES.length}]);
    do await new Promise((done) => setTimeout(done, 25));
    while (window._loading);
  }
})()`;

/** Runs in a bare browser, since that can be told to collect garbage. */
async function memoryAfter(browser, changes) {
  const { ask, run, sessionId } = browser;
  await run(visit(changes));
  // By then, masks have faded and toasts have gone.
  await pause(1000);
  await ask({ method: 'HeapProfiler.collectGarbage', sessionId });
  const { usedSize } = await ask({ method: 'Runtime.getHeapUsage', sessionId });
  const { nodes, jsEventListeners } = await ask({ method: 'Memory.getDOMCounters', sessionId });
  return { heap: Math.round(usedSize / 1024), nodes, listeners: jsEventListeners };
}

export const run = () =>
  Bench.run(async (bench) => {
    const school = await bench.school({ homeApplication: true });
    const { signInAtStart } = await bench.parts(`export { signInAtStart } from './test/support/signIn';`);
    const runtimeFile = await school.runtimeFile(bench.folder);

    const starts = {
      async client(data) {
        const client = await bench.client(runtimeFile, { data });
        const isHome = ({ url, visible }) => visible && url.includes('/home');
        const { pageId } = await until(async () => (await client.ask({ do: 'windows' })).find(isHome));
        return { ...client, run: (code) => client.run(pageId, code), quit: { do: 'quit' } };
      },
      async browser(profile) {
        const browser = await bench.browser(school, { profile, url: school.url('www', '/home') });
        return { ...browser, quit: { method: 'Browser.close' } };
      },
    };
    const start = async (kind, name) => {
      const started = await starts[kind](join(bench.folder, `${kind}-${name}`));
      await until(() => started.run(usable));
      return { ...started, ms: Date.now() - started.startedAt };
    };

    // The first start signs in and sets the profile up.
    const times = { client: [], browser: [] };
    for (const kind of Object.keys(times)) {
      signInAtStart(school);
      const first = await start(kind, 'used');
      void first.ask(first.quit);
      await once(first.child, 'exit');
    }
    for (let round = 0; round < ROUNDS; round++) {
      for (const kind of Object.keys(times)) {
        await copyFolder(join(bench.folder, `${kind}-used`), join(bench.folder, `${kind}-${round}`));
        const { child, ms } = await start(kind, round);
        child.kill('SIGKILL');
        times[kind].push(ms);
      }
    }

    const browser = await start('browser', 'used');
    const code = await browser.run(scripts);
    const heavy = /videojs|pdfjs|bodymovin|getUserMedia/i.exec(code);
    if (heavy) throw new Error(`the first screen has loaded code with "${heavy[0]}"`);
    const before = await memoryAfter(browser, ROUTES.length * 10);
    const after = await memoryAfter(browser, Math.ceil(CHANGES / ROUTES.length) * ROUTES.length);
    const level = (key, unit) => ({
      name: `${key} after ${CHANGES} changes of route, and before`,
      ...{ ours: after[key], beside: before[key], unit },
    });
    return [
      {
        name: 'start to the signed-in home page',
        ours: median(times.client),
        beside: median(times.browser),
        unit: 'ms',
      },
      { name: 'scripts of the first screen and those fetched ahead', ours: Math.round(code.length / 1024), unit: 'kB' },
      level('heap', 'kB'),
      level('nodes', ''),
      level('listeners', ''),
    ];
  });
