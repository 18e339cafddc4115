// Compares the processor time of an idle minute in a room with two views, with and without regular monitoring, and the
// time to quit while the collecting services hang and while they answer. The minute is shortened to ten seconds.
import { once } from 'node:events';
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { Bench, pause, until } from './support.mjs';

const SPAN_MS = 10_000;
const SETTLE_MS = 6000;
const PACE = SPAN_MS / 60_000;

const read = (path) => readFile(path, 'utf8').catch(() => '');

/** Milliseconds that a process and its descendants have run. Adds up their threads, which the system counts exactly. */
async function busyMs(pid) {
  let sum = 0;
  for (const thread of await readdir(`/proc/${pid}/task`).catch(() => [])) {
    const folder = `/proc/${pid}/task/${thread}`;
    sum += Number((await read(`${folder}/schedstat`)).split(' ')[0]) / 1e6;
    for (const child of (await read(`${folder}/children`)).match(/\d+/g) ?? []) sum += await busyMs(child);
  }
  return sum;
}

async function inRoom(bench, school, name, performanceUpload) {
  const folder = join(bench.folder, name);
  const client = await bench.client(await school.runtimeFile(folder, { performanceUpload }), { data: folder });
  const shown = (part) =>
    until(async () =>
      (await client.ask({ do: 'windows' })).find(({ url, visible, title }) => visible && title && url.includes(part)),
    );
  const url = school.url('course', '/idle');
  const home = await shown('/home');
  await client.run(home.pageId, `KCefClient.invokeMethod('Login', '13800002222', '2222', 'cookie')`);
  await client.run(home.pageId, `KCefClient.invokeMethod('GoClassRoom', '${JSON.stringify({ enter: url })}')`);
  const room = await shown('/idle');
  for (const view of ['room', 'chat']) {
    await client.run(room.pageId, `ZI2Dodeve.bvManager.createBrowserView(${JSON.stringify({ name: view, url })})`);
  }
  return client;
}

async function timeToQuit({ child, ask }) {
  const began = performance.now();
  void ask({ do: 'quit' });
  await once(child, 'exit');
  return Math.round(performance.now() - began);
}

export const run = () =>
  Bench.run(async (bench) => {
    const school = await bench.school();
    school.answer('/idle', { body: '<!doctype html><title>Room</title><p>Lesson' });
    const clients = await Promise.all([
      inRoom(bench, school, 'watched', { detetime: 30_000 * PACE, bwbvtime: 60_000 * PACE }),
      inRoom(bench, school, 'alone', { detetime: 0, bwbvtime: 0 }),
    ]);
    // When the client first looks at the room, it asks the browser for the pages' processes. Later it knows them.
    await pause(SPAN_MS + SETTLE_MS);
    const look = () => Promise.all(clients.map(({ child }) => busyMs(child.pid)));
    const before = await look();
    await pause(SPAN_MS);
    const [watched, alone] = (await look()).map((ms, index) => ms - before[index]);

    const answering = await timeToQuit(clients[1]);
    school.answer(/log\/batch|eleind/, () => new Promise(() => {}));
    school.requests.length = 0;
    await school.waitFor(/log\/batch/, 2 * SPAN_MS);
    return [
      {
        name: 'processor time of an idle minute in a room',
        // The ten seconds contain the monitoring of a whole minute, but only a sixth of the minute's idling.
        ours: Math.round(alone / PACE + watched - alone),
        beside: Math.round(alone / PACE),
        unit: 'ms',
      },
      { name: 'quit with hanging services', ours: await timeToQuit(clients[0]), beside: answering, unit: 'ms' },
    ];
  });
