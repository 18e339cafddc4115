// A toast from a room page's call to its picture, beside a bare new frame with a few words.
import { Bench, median, pause, until } from './support.mjs';
import { openWindow } from './support/window.mjs';

const ROUNDS = 9;
/** Whatever has just ended takes a moment to be gone, and the client one to load its next toast. */
const REST_MS = 1500;
const START_MS = 120_000;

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

/** The built client in a room with nothing in it; answers what shows a toast there and tells its time. */
async function enterRoom(bench) {
  const school = await bench.school();
  school.answer('/room', { body: '<!doctype html><title>Room</title>A room.' });
  const client = await bench.client(await school.runtimeFile(bench.folder));
  const windowAt = async (path) =>
    (await client.ask({ do: 'windows' }))?.find(({ url, title }) => title && url.includes(path));
  const home = await until(() => windowAt('/home'), START_MS);
  const enter = JSON.stringify({ enter: school.url('course', '/room') });
  await client.run(home.pageId, `KCefClient.invokeMethod('GoClassRoom', ${JSON.stringify(enter)})`);
  const { pageId } = await until(() => windowAt('/room'), START_MS);
  return async () => {
    const call = `window.toast = ZI2Dodeve.clientUI.toast({ msg: '网络已恢复', duration: 60000 })`;
    const start = await client.run(pageId, `{ const start = Date.now(); ${call}; start }`);
    const view = await until(async () => (await windowAt('/room')).views[0]);
    const picture = await client.run(view.pageId, PICTURE);
    await client.run(pageId, 'toast.close()');
    return picture - start;
  };
}

async function measure(bench) {
  const ours = await enterRoom(bench);
  const { host, inWindow } = await openWindow(bench, '');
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
  for (let round = 0; round < ROUNDS; round++) {
    for (const [index, show] of [ours, bare].entries()) {
      await pause(REST_MS);
      times[index].push(await show(round));
    }
  }
  const [toasts, frames] = times.map((all) => Math.round(median(all)));
  return [
    { name: 'a toast from the call to its picture', ours: toasts, beside: frames, unit: 'ms' },
    { name: 'the first one of a room', ours: Math.round(times[0][0]), beside: frames, unit: 'ms' },
  ];
}

export const run = () => Bench.quietly(() => Bench.run(measure));
