// A toast from the call to its picture, beside a bare new frame with a few words in the same window.
import { symlink } from 'node:fs/promises';
import { join } from 'node:path';
import { root } from '../setup.mjs';
import { Bench, median, pause, until } from './support.mjs';
import { openWindow } from './support/window.mjs';

const ROUNDS = 15;
/** Whatever has just ended takes a moment to be gone. */
const REST_MS = 300;

/** When the page had its words in a picture, by the clock. */
const PICTURE = `new Promise((done) => new PerformanceObserver(() => {
  const [paint] = performance.getEntriesByName('first-contentful-paint');
  if (paint) done(performance.timeOrigin + paint.startTime);
}).observe({ type: 'paint', buffered: true }))`;

const makeFrame = (src) => `new Promise((done) => {
  window.bare = Object.assign(document.createElement('controlledframe'), { partition: 'persist:client', src: '${src}' });
  bare.style.cssText = 'position: absolute; z-index: 99; width: 188px; height: 80px';
  bare.addEventListener('loadstop', () => done());
  document.body.append(bare);
})`;

async function measure(bench) {
  const { toast, STATIC_PATH, host, window, inWindow } = await openWindow(
    bench,
    `export { toast } from './src/service/native-ui'; export { STATIC_PATH } from './src/config/paths';`,
  );
  await symlink(join(root, 'dist/client/static'), STATIC_PATH, 'junction');
  host.session.serveFolder(STATIC_PATH);

  const ours = async () => {
    const start = Date.now();
    const id = await toast.create({ window }, { msg: '网络已恢复', duration: 60_000 });
    const picture = await host.windows.pageById(id).run(PICTURE);
    toast.destroy(id);
    return picture - start;
  };
  const bare = async (round) => {
    const src = `https://bare.test/${round}`;
    const start = Date.now();
    await inWindow(makeFrame(src));
    const { targetId } = await until(async () =>
      (await host.pipe.send('Target.getTargets')).targetInfos.find(({ url }) => url === src),
    );
    const { sessionId } = await host.pipe.send('Target.attachToTarget', { targetId, flatten: true });
    const { result } = await host.pipe.send('Runtime.evaluate', { expression: PICTURE, awaitPromise: true }, sessionId);
    await inWindow('bare.remove()');
    return result.value - start;
  };

  const times = [[], []];
  for (let round = 0; round <= ROUNDS; round++) {
    for (const [index, show] of [ours, bare].entries()) {
      times[index].push(await show(round));
      await pause(REST_MS);
    }
  }
  // The first round only warms up.
  const [toasts, frames] = times.map((all) => Math.round(median(all.slice(1))));
  return [{ name: 'a toast from the call to its picture', ours: toasts, beside: frames, unit: 'ms' }];
}

export const run = () => Bench.quietly(() => Bench.run(measure));
