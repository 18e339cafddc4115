// Times a page's upload through the web-view host, beside a bare browser, and the calls of another page meanwhile.
import { once } from 'node:events';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { Worker } from 'node:worker_threads';
import { Bench, median } from './support.mjs';

const MB = 40;
const ROUNDS = 5;

/** Runs in its own thread, so that the data that it receives does not slow the client down. */
const server = `
  const { createServer } = require('node:http');
  const server = createServer((request, response) => {
    request.resume().on('end', () => response.writeHead(200, { 'content-type': 'text/html' }).end('<input type="file">'));
  }).listen(0, '127.0.0.1', () => require('node:worker_threads').parentPort.postMessage(server.address().port));`;

/** Runs in the page. Returns how long the upload took. */
async function upload(isForm) {
  const [file] = document.querySelector('input').files;
  const form = new FormData();
  form.append('file', file);
  const body = isForm ? form : await file.arrayBuffer();
  const start = performance.now();
  await (await fetch('/upload', { method: 'POST', body })).text();
  return performance.now() - start;
}

/** Runs in another page. Calls the client again and again until `isOver`, and returns the time of the slowest call. */
async function slowestCall() {
  let slowest = 0;
  for (window.isOver = false; !window.isOver; await new Promise((done) => setTimeout(done, 1))) {
    const start = performance.now();
    await window.page.invoke('echo', 1);
    slowest = Math.max(slowest, performance.now() - start);
  }
  return slowest;
}

/** Picks a file, as a person would. */
async function pick(send, file) {
  const { result } = await send('Runtime.evaluate', { expression: `document.querySelector('input')` });
  await send('DOM.setFileInputFiles', { files: [file], objectId: result.objectId });
}

export const run = () =>
  Bench.run(async (bench) => {
    const file = join(bench.folder, 'film.mp4');
    await writeFile(file, Buffer.alloc(MB * 2 ** 20, 'a film of the pupil'));
    const worker = new Worker(server, { eval: true });
    bench.closers.push(() => worker.terminate());
    const [port] = await once(worker, 'message');
    const url = `http://127.0.0.1:${port}/`;

    const { BrowserHost } = await bench.parts(`export { BrowserHost } from './src/shell/host';`);
    const host = new BrowserHost();
    host.app.on('window-all-closed', () => {});
    await host.prepare({ name: 'bench', headless: true, dataDir: join(bench.folder, 'host') });
    bench.closers.push(() => host.closeBrowser());
    host.session.onRequest(() => undefined);
    host.session.on('completed', () => {});
    host.messages.handle('echo', (_, value) => value);
    await host.start();
    const scripts = [{ name: 'api', source: 'globalThis.page = client;' }];
    const open = () => host.windows.create({ page: { hosts: [`http://127.0.0.1:${port}`], scripts } }).page;
    const [ours, other] = [open(), open()];
    await Promise.all([ours.load(url), other.load(url)]);
    await pick((method, params) => host.pipe.send(method, params, ours.session), file);

    const bare = await bench.browser(null, { url });
    const sendBare = async (method, params) => bare.ask({ method, params, sessionId: bare.sessionId });
    while (!(await bare.run(`document.readyState === 'complete' && Boolean(document.querySelector('input'))`)));
    await pick(sendBare, file);

    const rows = [];
    for (const [isForm, kind] of [
      [true, 'a file of a form'],
      [false, 'bytes'],
    ]) {
      const times = { ours: [], beside: [], calls: [] };
      for (let round = 0; round <= ROUNDS; round++) {
        const calls = other.evaluate(`(${slowestCall})()`);
        times.ours.push(await ours.evaluate(`(${upload})(${isForm})`));
        await other.evaluate('window.isOver = true');
        times.calls.push(await calls);
        times.beside.push(await bare.run(`(${upload})(${isForm})`));
      }
      // The first round only warms up.
      const middle = (key) => Math.round(median(times[key].slice(1)));
      rows.push(
        { name: `upload of ${MB} MB, ${kind}`, ours: middle('ours'), beside: middle('beside'), unit: 'ms' },
        { name: 'the slowest call of another page meanwhile', ours: middle('calls'), unit: 'ms' },
      );
    }
    return rows;
  });
