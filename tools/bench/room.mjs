// Twenty views of a room window, made, loaded and ended, beside the same frames without anything of the client's.
import { symlink } from 'node:fs/promises';
import { join } from 'node:path';
import { root } from '../setup.mjs';
import { Bench, median } from './support.mjs';

const VIEWS = 20;
const ROUNDS = 3;

/** Of as many sites: so the bare frames too have a process each. */
const addresses = Array.from({ length: VIEWS }, (_, index) => `https://view-${index}.test/`);

async function load(bench) {
  const school = await bench.school();
  const { argv } = process;
  // The client's modules read their runtime file when they are loaded.
  const runtimeFile = await school.runtimeFile(bench.folder, { schoolHosts: ['*.test'] });
  process.argv = [...argv.slice(0, 2), '--runtime', runtimeFile, '--data', bench.folder];
  try {
    const parts = await bench.parts(`
      export { BrowserHost } from './src/host/shell/host';
      export { BrowserViewManager } from './src/common/application/windows/views/BrowserViewManager';
      export { CODE_SRC_PATH } from './src/config/layout';
      export { studentAppConfig } from './src/config/studentAppConfig';
    `);
    // The views get their bootstrap scripts from where the modules lie.
    await symlink(join(root, 'dist/client/src/hybrid'), join(parts.CODE_SRC_PATH, 'hybrid'), 'junction');
    return parts;
  } finally {
    process.argv = argv;
  }
}

const makeFrames = `(async () => {
  window.bare = ${JSON.stringify(addresses)}.map((src) =>
    Object.assign(document.createElement('controlledframe'), { partition: 'persist:client', src }));
  const loaded = bare.map((frame) => new Promise((done) => frame.addEventListener('loadstop', done, { once: true })));
  document.body.append(...bare);
  await Promise.all(loaded);
})()`;
const removeFrames = 'for (const frame of bare) frame.remove()';

async function measure(bench) {
  const { BrowserHost, BrowserViewManager, studentAppConfig } = await load(bench);
  studentAppConfig._bootstrap();
  const host = new BrowserHost();
  host.app.on('window-all-closed', () => {});
  await host.prepare({ name: 'bench', headless: true, dataDir: join(bench.folder, 'host') });
  bench.closers.push(() => host.closeBrowser());
  const headers = { 'content-type': 'text/html' };
  host.session.onRequest(() => ({ respond: { status: 200, headers, body: '<!doctype html>A view.' } }));
  await host.start();
  const window = host.windows.create();
  await window.page.load('https://room.test/');
  const session = await window.shellSession();
  const inWindow = (expression) => host.pipe.send('Runtime.evaluate', { expression, awaitPromise: true }, session);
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
      // Answered after everything that the window was told before.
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

export async function run() {
  const { log } = console;
  // The client's log has no place here.
  console.log = () => {};
  try {
    return await Bench.run(measure);
  } finally {
    console.log = log;
  }
}
