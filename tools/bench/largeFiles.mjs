// Loads a large file of course-ware, beside a bare browser that gets it from a plain server.
// Meanwhile the client sends messages to another page, as it does with the signals and the chat of a class.
import { once } from 'node:events';
import { createReadStream } from 'node:fs';
import { mkdir, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import { join } from 'node:path';
import { Bench, median } from './support.mjs';

const MB = 1024 ** 2;
const SIZE = 300;
const ROUNDS = 5;
const EVERY_MS = 5;
/** A class does not feel a shorter wait. */
const LONGEST_WAIT_MS = 100;

/** Returns the milliseconds until the page has the whole file. */
const load = (round) => `(async () => {
  const start = performance.now();
  const { byteLength } = await (await fetch('large.bin?${round}')).arrayBuffer();
  return byteLength === ${SIZE * MB} ? performance.now() - start : NaN;
})()`;

/** Notes the longest time between two messages. `takeLongest()` returns it, and begins anew. */
const listener = `let [last, longest] = [0, 0];
  client.on('tick', () => {
    const now = performance.now();
    if (last) longest = Math.max(longest, now - last);
    last = now;
  });
  globalThis.takeLongest = () => {
    const taken = longest;
    [last, longest] = [0, 0];
    return taken;
  };`;

async function plainServer(bench, file) {
  const server = createServer((request, response) => {
    if (!request.url.startsWith('/large.bin')) return response.end('<!doctype html>');
    response.writeHead(200, { 'content-length': SIZE * MB, 'cache-control': 'no-store' });
    return createReadStream(file).pipe(response);
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  bench.closers.push(() => server.close());
  return `http://127.0.0.1:${server.address().port}`;
}

export const run = () =>
  Bench.run(async (bench) => {
    const folder = join(bench.folder, 'courseware');
    await mkdir(folder);
    await writeFile(join(folder, 'index.html'), '<!doctype html><title>Course-ware</title>');
    await writeFile(join(folder, 'large.bin'), Buffer.alloc(SIZE * MB, 'course-ware'));

    const { BrowserHost } = await bench.parts(`export { BrowserHost } from './src/shell/host';`);
    const host = new BrowserHost();
    host.app.on('window-all-closed', () => {});
    await host.prepare({ name: 'bench', headless: true, dataDir: join(bench.folder, 'host') });
    bench.closers.push(() => host.closeBrowser());
    host.session.serveFolder(folder);
    host.session.onRequest(() => ({
      respond: { status: 200, headers: { 'content-type': 'text/html' }, body: 'Class' },
    }));
    await host.start();
    const ours = host.windows.create({}).page;
    await ours.load(host.session.fileUrl(join(folder, 'index.html')));
    const scripts = [{ name: 'listener', source: listener }];
    const room = host.windows.create({ page: { hosts: ['school.test'], scripts } }).page;
    await room.load('https://school.test/');
    const bare = await bench.browser(null, { url: await plainServer(bench, join(folder, 'large.bin')) });

    const [times, besides, waits] = [[], [], []];
    for (let round = 0; round <= ROUNDS; round++) {
      besides.push(await bare.run(load(round)));
      const timer = setInterval(() => room.send('tick'), EVERY_MS);
      times.push(await ours.evaluate(load(round)));
      clearInterval(timer);
      waits.push(await room.evaluate('takeLongest()'));
    }
    // The first round only warms up.
    const middle = (all) => Math.round(median(all.slice(1)));
    return [
      {
        name: `a file of ${SIZE} MB, beside a plain server`,
        ours: middle(times),
        beside: middle(besides),
        unit: 'ms',
        aim: 2,
      },
      {
        name: 'the longest that a message to another page waits meanwhile',
        ours: Math.round(Math.max(...waits.slice(1))),
        unit: 'ms',
        aim: LONGEST_WAIT_MS,
      },
    ];
  });
