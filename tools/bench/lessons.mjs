// Downloads a lesson for offline use with the built client, beside a plain download tool with as many connections. Also
// times the calls of the home page meanwhile, since the pupil goes on using it.
import { execFile } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { watch } from 'node:fs';
import { rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { Bench, median, until } from './support.mjs';

const SEGMENTS = 200;
const SEGMENT_BYTES = 256 * 1024;
/**
 * With 10 connections the 200 segments take 20 turns, so the delays alone add up to 20 * 80 = 1600
 * ms. With 2 connections they are 100 * 80 = 8000 ms.
 */
const FIRST_BYTE_MS = 80;
/** Nobody notices an answer that comes this much later. */
const UNNOTICED_MS = 10;

const execute = promisify(execFile);

/** The client and the tool both reach this address without a name service or a certificate. */
const addressOf = (school, name) => `http://127.0.0.1:${school.port}/lesson/${name}`;

/**
 * Each entry prepares what its tool needs and returns the arguments for the command line.
 */
const tools = {
  // The list of addresses lies beside the folder, not in it, so it outlasts the removal of the
  // folder and the next run overwrites it.
  aria2c: async (urls, folder, connections) => {
    await writeFile(`${folder}.txt`, urls.join('\n'));
    return ['-q', '--no-conf', '--no-proxy=127.0.0.1', '-j', connections, '-d', folder, '-i', `${folder}.txt`];
  },
  // `-f` turns an HTTP error into a failed exit, so that `execute` rejects instead of timing an
  // incomplete download.
  curl: async (urls, folder, connections) => [
    ...['-sSf', '--noproxy', '*', '--parallel', '--parallel-immediate', '--parallel-max', connections],
    ...['--create-dirs', '--output-dir', folder, '--remote-name-all', ...urls],
  ],
};

/** For the home page: `download` times a lesson, `callDuring` gives the 99th percentile of calls while `work` runs. */
const inPage = `
  downloads = new KCefClient.LectureDownloadManager();
  KCefClient.addEventListener('ReisPC', () => answered());
  slowCall = async (isOver) => {
    const times = [];
    while (!isOver()) {
      const start = performance.now();
      await new Promise((done) => { answered = done; KCefClient.invokeMethod('isPC'); });
      times.push(performance.now() - start);
    }
    return times.sort((one, other) => one - other)[Math.floor(times.length * 0.99)];
  };
  download = (task) => new Promise((done) => {
    const start = performance.now();
    downloads.startDownload(task, ({ type, code }) => type === 'done' && done({ code, time: performance.now() - start }));
  });
  callDuring = (work) => {
    let isOver = false;
    work.then(() => (isOver = true));
    return slowCall(() => isOver);
  };
  0`;

export const run = () =>
  Bench.run(async (bench) => {
    const school = await bench.school();
    const { encodeM3u8 } = await bench.parts(`export { encodeM3u8 } from './src/addons/natives/playlistCodec';`);
    const urls = Array.from({ length: SEGMENTS }, (_, index) => addressOf(school, `${index}.ts`));
    // One random body serves all segments. Random bytes hardly compress, so the full size has to
    // travel.
    school.answer(/\/lesson\/\d+\.ts/, { body: randomBytes(SEGMENT_BYTES), delayMs: FIRST_BYTE_MS });
    school.answer('/lesson/a.m3u8', { body: encodeM3u8({ content: urls.join('\n'), filename: 'a.m3u8' }) });
    school.answer({ path: '/home' }, { body: '<title>Home</title><p>Lessons' });

    const { ask, run } = await bench.client(await school.runtimeFile(bench.folder));
    const { pageId } = await until(async () => (await ask({ do: 'windows' })).find(({ title }) => title === 'Home'));
    await run(pageId, inPage);
    let writes = 0;
    // Watches the folder, not the file, so that changes are still noticed if the file is replaced
    // by another of the same name. The folder has to exist by now, or `watch` throws; hence this
    // comes after the start of the client.
    const store = watch(join(bench.folder, 'client/appData/korvani'), (_, name) => name === 'config.json' && writes++);
    bench.closers.push(() => store.close());

    let lastId = 0;
    // Returns source text that calls the page's `download`, with a new id each time so that no
    // task repeats an earlier one. `JSON.stringify` leaves out `nativeDownload` when it is
    // undefined, so the task then lacks the key altogether.
    const download = (nativeDownload) => {
      const task = { type: 1, id: String(++lastId), url: addressOf(school, 'a.m3u8'), extInfo: { uid: 1 } };
      return `download(${JSON.stringify({ ...task, nativeDownload })})`;
    };
    // Any failure to run `aria2c`, such as a missing program, selects `curl`.
    const tool = await execute('aria2c', ['--version']).then(
      () => 'aria2c',
      () => 'curl',
    );
    // The arguments are ready before the clock starts, and the folder is removed after it stops,
    // so neither counts. Every run thus begins without the files of the last.
    async function timeTool(connections) {
      const folder = join(bench.folder, 'tool');
      const args = await tools[tool](urls, folder, String(connections));
      const start = performance.now();
      await execute(tool, args);
      const time = performance.now() - start;
      await rm(folder, { recursive: true });
      return time;
    }

    const rows = [];
    let lastWrites;
    // The number of connections goes only to the tool and into the row's name. The client gets
    // just the flag, so each pair has to match what the client does with that flag.
    for (const [connections, nativeDownload, rounds] of [
      [10, true, 3],
      [2, undefined, 1],
    ]) {
      const [ours, beside] = [[], []];
      for (let round = 0; round < rounds; round++) {
        writes = 0;
        const { code, time } = await run(pageId, download(nativeDownload));
        // The page reports the end of a lesson whatever its code, and the time of a failed one
        // would look like a fast download.
        if (code !== 200) throw new Error(`the lesson has ended with ${code}`);
        ours.push(time);
        beside.push(await timeTool(connections));
        // Keeps the count of the latest round only. The pair with 2 connections must stay last,
        // since the final row reports this figure under that number.
        lastWrites = writes;
      }
      const name = `${SEGMENTS} segments over ${connections} connections, beside ${tool}`;
      rows.push({ name, ours: Math.round(median(ours)), beside: Math.round(median(beside)), unit: 'ms' });
    }

    const calls = [];
    // The download's source becomes the argument of `callDuring`, so it starts first and calls
    // follow one after another until it ends. Of 500 sorted times, the one at index 495 is
    // returned.
    for (let round = 0; round < 3; round++) calls.push(await run(pageId, `callDuring(${download(true)})`));
    const ours = Number(median(calls).toFixed(1));
    return [
      ...rows,
      { name: '99th percentile of a call during a download', ours, unit: 'ms', aim: UNNOTICED_MS },
      { name: `writes of the store for ${SEGMENTS} segments over 2 connections`, ours: lastWrites, unit: 'times' },
    ];
  });
