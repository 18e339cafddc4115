// A value of the lesson's data read by a page, beside one plain synchronous call to the main process.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { pathToFileURL } from 'node:url';
import { build } from 'esbuild';
import { root } from '../setup.mjs';

/** The times in ms: all values for the first time, then one value again and again, and one call. */
const measure = `(() => {
  const { CommonData, localData } = KCefClient;
  const time = (count, work) => {
    const start = performance.now();
    for (let turn = 0; turn < count; turn++) work(turn);
    return (performance.now() - start) / count;
  };
  // Without reading them: the first read fetches all.
  const members = Object.entries(Object.getOwnPropertyDescriptors(CommonData));
  const names = members.filter(([, { get }]) => get).map(([name]) => name);
  const first = time(1, () => names.map((name) => CommonData[name]));
  CommonData.setLiveRoomId(1001);
  time(1000, () => CommonData.getLiveRoomId());
  // A member of a record is not kept in the page: it is asked for each time.
  return [names.length, first, time(20000, () => CommonData.getLiveRoomId()), time(200, () => localData.get('a.b'))];
})()`;

async function startClient(folder) {
  const parts = join(folder, 'parts.mjs');
  const banner = {
    js: `import { createRequire as makeRequire } from 'node:module'; const require = makeRequire(import.meta.url);`,
  };
  const stdin = { contents: `export { startSchool } from './school/server';`, resolveDir: root, loader: 'ts' };
  await build({ stdin, outfile: parts, bundle: true, platform: 'node', format: 'esm', logLevel: 'error', banner });
  const { startSchool } = await import(pathToFileURL(parts));
  const school = await startSchool({ identityFolder: join(folder, 'school') });
  const runtime = await school.runtimeFile(folder);
  const args = ['--control', '--headless', '--data', join(folder, 'client'), '--runtime', runtime];
  const child = spawn(process.execPath, [join(root, 'dist/client/src/index/main.js'), ...args], {
    env: { ...process.env, KRV_CONFIG_MODE: 'core' },
    stdio: ['pipe', 'pipe', 'ignore'],
  });
  const answers = new Map();
  createInterface(child.stdout).on('line', (line) => {
    if (!line.startsWith('{"id"')) return;
    const { id, result } = JSON.parse(line);
    answers.get(id)(result);
  });
  const ask = (command) =>
    new Promise((done) => {
      const id = answers.size + 1;
      answers.set(id, done);
      child.stdin.write(`${JSON.stringify({ id, ...command })}\n`);
    });
  return { school, child, ask };
}

const micro = (ms) => Number((ms * 1000).toPrecision(3));

export async function run() {
  const folder = await mkdtemp(join(tmpdir(), 'bench-commonData-'));
  let client;
  try {
    client = await startClient(folder);
    const { pageId } = await client.ask({ do: 'open', url: client.school.url('course') });
    const [count, first, again, call] = await client.ask({ do: 'run', page: pageId, code: measure });
    return [
      {
        name: 'a value of the lesson read by a page, beside a synchronous call',
        ours: micro(again),
        beside: micro(call),
        unit: 'µs',
      },
      {
        name: `its ${count} values for the first time, beside as many calls`,
        ours: micro(first),
        beside: micro(call * count),
        unit: 'µs',
      },
    ];
  } finally {
    if (client) {
      client.child.kill();
      await once(client.child, 'exit');
      await client.school.close();
    }
    await rm(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 });
  }
}
