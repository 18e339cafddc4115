// The probes, with which developers try out the page API, still work.
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { build } from 'esbuild';
import { beforeAll, expect, test, vi } from 'vitest';
import { localFolder, schoolOfFile } from '@test/support/home';
import { openRoom, type Room } from './openRoom';

vi.setConfig({ testTimeout: 120_000, hookTimeout: 120_000 });

const school = await schoolOfFile();
let room: Room;
let view: number;
let home: number;
let samples: string;

beforeAll(async () => {
  room = await openRoom(school);
  view = await room.view({ name: 'room' });
  home = (await room.client.windows()).find(({ url }) => url.includes('/home'))!.pageId;
  samples = join(localFolder(room.client), 'samples');
  await mkdir(samples, { recursive: true });
});

/** Loads and calls a probe, as a developer does. From then on, `lines` lists what the page writes. */
async function run(page: number, name: string, call: string): Promise<void> {
  const entryPoints = [`src/hybrid/dev/testjsapi/${name}.ts`];
  const { outputFiles } = await build({ entryPoints, bundle: true, globalName: 'probe', write: false });
  const listen = `window.lines = []; console.log = (...parts) => lines.push(JSON.stringify(parts));`;
  await room.client.run(page, `(async () => { ${listen} ${outputFiles[0].text}; ${call} })()`);
}

const written = (page: number, part: string): Promise<string> =>
  room.client.waitFor(async () =>
    ((await room.client.run(page, 'lines')) as string[]).find((line) => line.includes(part)),
  );

test('the file probe reads and writes files', async () => {
  await writeFile(join(samples, 'test.json'), '{"sample":1}');
  await run(view, 'fileReader', `await probe.default(${JSON.stringify(samples)})`);
  expect(await written(view, 'test.json')).toMatch(/,12]$/);
  await written(view, '[{"sample":1}]');

  const file = join(samples, 'velk.txt');
  await run(home, 'testVelk', `probe.default(${JSON.stringify(file)})`);
  expect(await written(home, '/velk"]')).not.toContain('undefined');
  await written(home, '["writeFile",{"name"');
  expect(await readFile(file, 'utf8')).toBe('written by a probe');
});

test('the bus probe sends an event and gets the answer', async () => {
  await run(view, 'testEmitOn', 'probe.default(); __regon()');
  await run(room.page, 'testEmitOn', 'probe.default(); __tr4()');
  expect(await written(room.page, 'get callback data')).toContain('return data');
});

test('the download probe requests a theme and a lesson', async () => {
  await run(view, 'testDownload', 'probe.testTheme()');
  await school.waitFor({ path: /^\/samples\/0+[bc]\.zip$/ });

  school.requests.length = 0;
  const undo = school.answer({ path: /^\/samples\// }, { body: 'PK', endless: true });
  await room.client.do('store', { set: { GRAY_CONFIG: { ZUZEVOZ_OPTIMIZE: { preDownload: 1 } } } });
  await run(home, 'testPreDownload', 'window.stopProbe = probe.testStopPreDownload; probe.testPreDownload()');
  await school.waitFor(({ path }) => /^\/samples\/(?!0+[bc]\.zip)/.test(path));
  await room.client.run(home, 'stopProbe()');
  expect(await written(home, 'handleDownloadDone')).toContain('{"id":123,"status":2}');
  undo();
});

test('the lecture probe shows the updates that the room gets', async () => {
  await run(view, 'testLectureUpdate', 'probe.default()');
  const tell = (event: string) => `ZI2Dodeve.invokeEmitOn.emit('MainUpdate2RoomRender', { event: '${event}' }, 'room')`;
  await room.client.waitFor(async () => {
    await room.run(`${tell('OTHER')}; ${tell('AI_RESOURCE_READY')}`);
    return room.client.run(view, 'lines.some((line) => line.includes("lectureUpdate"))');
  });
  expect(await written(view, 'lectureUpdate')).toContain('AI_RESOURCE_READY');
});

test('the AI probe starts actions of an AI lesson', async () => {
  // No lecture answers here, so the second action is refused because the first has not ended.
  await run(view, 'testai', 'probe.default(); ___test(); ___testClose()');
  expect(await written(view, 'AI_PLAY_ACTION start')).toContain('send');
  expect(await written(view, 'playAction result')).toContain('"status":1');
});
