// For measuring what is laid over a room: takes the built client into a room, and makes bare frames to compare with.
import { median, pause, until } from '../support.mjs';

const ROUNDS = 9;
const START_MS = 120_000;

/** The time at which the page first showed its text. */
export const PICTURE = `new Promise((done) => new PerformanceObserver(() => {
  const [paint] = performance.getEntriesByName('first-contentful-paint');
  if (paint) done(performance.timeOrigin + paint.startTime);
}).observe({ type: 'paint', buffered: true }))`;

/** Enters a room with nothing in it but `body`. */
export async function enterRoom(bench, school, body = '') {
  school.answer('/room', { body: `<!doctype html><title>Room</title>A room.${body}` });
  const client = await bench.client(await school.runtimeFile(bench.folder));
  const windowAt = async (path) =>
    (await client.ask({ do: 'windows' }))?.find(({ url, title }) => title && url.includes(path));
  const home = await until(() => windowAt('/home'), START_MS);
  const enter = JSON.stringify({ enter: school.url('course', '/room') });
  await client.run(home.pageId, `KCefClient.invokeMethod('GoClassRoom', ${JSON.stringify(enter)})`);
  const { pageId } = await until(() => windowAt('/room'), START_MS);
  return {
    client,
    run: (code) => client.run(pageId, code),
    views: async () => (await windowAt('/room')).views,
  };
}

/** Returns the time from the making of a frame to its first text. `script` runs as soon as its page has loaded. */
export async function bareFrame({ host, inWindow }, src, { width, height, script = '' }) {
  const start = Date.now();
  await inWindow(`new Promise((done) => {
    window.bare = Object.assign(document.createElement('controlledframe'), { partition: 'persist:client', src: '${src}' });
    bare.style.cssText = 'position: absolute; z-index: 99; width: ${width}px; height: ${height}px';
    bare.addEventListener('loadstop', () => done());
    document.body.append(bare);
  })`);
  const { targetId } = await until(async () =>
    (await host.pipe.send('Target.getTargets')).targetInfos.find(({ url }) => url.startsWith(src)),
  );
  const { sessionId } = await host.pipe.send('Target.attachToTarget', { targetId, flatten: true });
  const expression = `${script}; ${PICTURE}`;
  const { result } = await host.pipe.send('Runtime.evaluate', { expression, awaitPromise: true }, sessionId);
  await inWindow('bare.remove()');
  return result.value - start;
}

/** Shows ours and the bare one in turns. Returns the median of each, and our first time. */
export async function inTurns(ours, bare, restMs) {
  const times = [[], []];
  for (let round = 0; round < ROUNDS; round++) {
    for (const [index, show] of [ours, bare].entries()) {
      await pause(restMs);
      times[index].push(await show(round));
    }
  }
  return [...times.map(median), times[0][0]].map(Math.round);
}
