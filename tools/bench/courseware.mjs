// Fetches and checks a large package of course-ware, beside `aria2c` and `curl`. Also compares the client's memory with
// that for a package three times the size, and times the calls of a page during the download.
import { execFile } from 'node:child_process';
import { createHash, randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { createReadStream } from 'node:fs';
import { readFile, rm } from 'node:fs/promises';
import { createServer } from 'node:http';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { pipeline } from 'node:stream/promises';
import { promisify } from 'node:util';
import { ZipFile } from 'yazl';
import { Bench, median, pause, until } from './support.mjs';

const MB = 1024 ** 2;
const SIZE = 100;
const ROUNDS = 3;
const LINE_MBIT = 400;
/** Nobody notices an answer that comes this much later. */
const UNNOTICED_MS = 10;

const execute = promisify(execFile);

/** The contents stand for pictures and sounds, which compression does not make smaller. */
function zipOfSize(megabytes) {
  const zip = new ZipFile();
  for (let number = 0; number < megabytes; number++)
    zip.addBuffer(randomBytes(MB), `${number}.bin`, { compress: false });
  zip.end();
  return buffer(zip.outputStream);
}

async function curl(folder, { url }) {
  await execute('curl', ['-sf', '--create-dirs', '-o', join(folder, 'package.zip'), url]);
  await pipeline(createReadStream(join(folder, 'package.zip'), { highWaterMark: MB }), createHash('md5'));
}

/** With its defaults, `aria2c` does much that the client does not do, and takes twice as long. */
const lean = ['-q', '--no-conf', '--file-allocation=none', '--disk-cache=0', '--auto-save-interval=0'];

const aria2c = (folder, record) =>
  execute('aria2c', [...lean, `--checksum=md5=${record.digest}`, '-d', folder, record.url]).catch((error) => {
    if (error.code !== 'ENOENT') throw error;
    return curl(folder, record);
  });

/** Milliseconds that a plain tool takes. */
async function timeOf(tool, folder, record) {
  const start = performance.now();
  await tool(folder, record);
  const time = performance.now() - start;
  await rm(folder, { recursive: true });
  return time;
}

/** Serves a body no faster than a very good line would bring it, and returns its address. */
async function overLine(bench, body) {
  const piece = (LINE_MBIT * 1000) / 8;
  const server = createServer(async (_request, response) => {
    const start = performance.now();
    for (let ms = 0; ms * piece < body.length; ms++) {
      if (performance.now() - start < ms) await pause(1);
      response.write(body.subarray(ms * piece, (ms + 1) * piece));
    }
    response.end();
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  bench.closers.push(() => server.close());
  return `http://127.0.0.1:${server.address().port}/`;
}

/** For the page: `fetched` downloads and checks, `unpacked` also unpacks, `callsDuring` times calls during `work`. */
const pageTools = `
  const api = ZI2Dodeve.invokeMethod;
  window.fetched = async (record) => {
    await api.executeMethod('clearDiskCache');
    const start = performance.now();
    const { status } = await new Promise((done) => api.startPreDownload([{ id: 1, lecture: [record] }], done));
    return status === 0 ? performance.now() - start : NaN;
  };
  window.unpacked = (record) => new Promise((done, fail) =>
    api.courseware({ curResourceId: 1, resource: [{ resourceId: 1, sourceList: [record] }] }, ({ event }) => {
      if (event === 'finish') done();
      if (event === 'downloadError') fail(new Error(event));
    }));
  window.callsDuring = async (work) => {
    await api.executeMethod('clearDiskCache');
    let isOver = false;
    const over = work().finally(() => (isOver = true));
    const times = [];
    while (!isOver) {
      const start = performance.now();
      await api.getBaseOrigin();
      times.push(performance.now() - start);
    }
    await over;
    return times;
  };`;

async function openRoom(bench, school) {
  const { ask, run, child } = await bench.client(await school.runtimeFile(bench.folder));
  const pageWith = (part, ready) =>
    until(async () => {
      const page = (await ask({ do: 'windows' })).find(({ url }) => url.includes(part))?.pageId;
      return page && (await run(page, `Boolean(window.${ready} && document.title)`)) && page;
    });
  const home = await pageWith('/home', 'KCefClient');
  school.answer('/room', { body: '<!doctype html><title>Room</title>Room' });
  const enter = JSON.stringify(JSON.stringify({ enter: school.url('course', '/room') }));
  await run(home, `KCefClient.localData.set('GRAY_CONFIG', { ZUZEVOZ_OPTIMIZE: { preDownload: 1 } })`);
  await run(home, `KCefClient.invokeMethod('GoClassRoom', ${enter})`);
  const page = await pageWith('/room', 'ZI2Dodeve');
  await run(page, `{ ${pageTools} } 0`);
  /** The most memory that the client has used so far, in MB, if the system reports it. */
  const memory = async () => {
    const status = await readFile(`/proc/${child.pid}/status`, 'utf8').catch(() => '');
    return Math.round(Number(/VmHWM:\s*(\d+)/.exec(status)?.[1]) / 1024);
  };
  return { inPage: (code) => run(page, code), memory };
}

const percentile99 = (times) => Number(times.toSorted((a, b) => a - b)[Math.floor(times.length * 0.99)].toFixed(2));

export const run = () =>
  Bench.run(async (bench) => {
    const school = await bench.school();
    const packageOf = (body) => {
      const digest = createHash('md5').update(body).digest('hex');
      school.answer(`/${digest}.zip`, { body });
      // The client gets the same plain address as the tools, which cannot resolve the school's names.
      return { sourceType: 81, digest, url: `http://127.0.0.1:${school.port}/${digest}.zip` };
    };
    const zip = await zipOfSize(SIZE);
    const [tiny, usual, large] = [await zipOfSize(0), zip, await zipOfSize(3 * SIZE)].map(packageOf);
    const paced = { ...usual, url: await overLine(bench, zip) };
    // The client is already running, so the time that a tool needs to start is taken off.
    const folder = join(bench.folder, 'tool');
    const workOf = async (tool) => (await timeOf(tool, folder, usual)) - (await timeOf(tool, folder, tiny));
    const { inPage, memory } = await openRoom(bench, school);
    const duringOurs = (record) => inPage(`callsDuring(() => unpacked(${JSON.stringify(record)}))`);

    // They take turns, so that a busy moment of the machine affects all. The first round only warms up.
    const rounds = [];
    for (let round = 0; round <= ROUNDS; round++) {
      rounds.push({
        ours: await inPage(`fetched(${JSON.stringify(usual)})`),
        aria2c: await workOf(aria2c),
        curl: await workOf(curl),
        busy: await duringOurs(usual),
        paced: await duringOurs(paced),
      });
    }
    const all = (name) => rounds.slice(1).flatMap((round) => round[name]);
    const usualMemory = await memory();
    await inPage(`unpacked(${JSON.stringify(large)})`);
    return [
      // `curl` is harder to keep up with: `aria2c` checks in small pieces, and waits until the disk has the file.
      ...['aria2c', 'curl'].map((tool) => ({
        name: `a package of ${SIZE} MB fetched and checked, beside ${tool}`,
        ours: Math.round(median(all('ours'))),
        beside: Math.round(median(all(tool))),
        unit: 'ms',
      })),
      {
        name: `most memory with ${3 * SIZE} MB, beside ${SIZE} MB`,
        ours: await memory(),
        beside: usualMemory,
        unit: 'MB',
      },
      ...Object.entries({ busy: 'at full speed', paced: `at ${LINE_MBIT} Mbit/s` }).map(([name, speed]) => ({
        name: `99th percentile of a page's call during download ${speed} and unpacking`,
        ours: percentile99(all(name)),
        unit: 'ms',
        aim: UNNOTICED_MS,
      })),
    ];
  });
