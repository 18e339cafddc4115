// Pages in views that were written for other hosts.
import { beforeAll, expect, test, vi } from 'vitest';
import { schoolOfFile } from '@test/support/home';
import { openRoom, type Room } from './openRoom';

vi.setConfig({ testTimeout: 120_000, hookTimeout: 120_000 });

const school = await schoolOfFile();
let room: Room;
let nested: number;
let roomView: number;

/** A frame that runs what its page sends. Its way back is the ordinary one, and so is its check of the sender. */
const frame = `<script>
  addEventListener('message', async ({ data, source }) => {
    const answer = await (async () => eval(data))().catch((error) => error.name);
    parent.postMessage({ answer, isFromParent: source === parent }, '*');
  });
</script>`;

const inFrame = (page: number, url: string, code: string): Promise<unknown> =>
  room.client.run(
    page,
    `new Promise((done) => {
      const frame = document.body.appendChild(document.createElement('iframe'));
      addEventListener('message', ({ data, source }) => source === frame.contentWindow && done(data));
      frame.onload = () => frame.contentWindow.postMessage(${JSON.stringify(code)}, '*');
      frame.src = ${JSON.stringify(url)};
    })`,
  );

const action = `new Promise((done) => parent.h5PluginAction('x', { n: 1 }, done))`;
const answerTo = (containerId?: number) => ({ action: 'x', params: { n: 1, ...(containerId && { containerId }) } });

beforeAll(async () => {
  school.answer('/frame', { body: frame });
  room = await openRoom(school);
  await room.view({ name: 'ground' });
  nested = await room.view({ name: 'collageContainer', parentBVName: 'ground' });
  await room.client.run(nested, 'for (const n of [1, 2, 3]) ZI2Dodeve.invokeMethod.liveStatlog({ n })');
  roomView = await room.view({ name: 'room' });
  await room.client.run(
    roomView,
    `window.h5PluginAction = (action, params, done) => done({ action, params });
    window.records = [];
    ZI2Dodeve.invokeEmitOn.on('liveStatlog', ({ n }) => records.push(n))`,
  );
});

test('records from before the room was there reach it first, in their order', async () => {
  let last = 3;
  const heard = () => room.client.run(roomView, 'records') as Promise<number[]>;
  await room.client.waitFor(async () => {
    await room.client.run(nested, `ZI2Dodeve.invokeMethod.liveStatlog({ n: ${++last} })`);
    return (await heard()).length > 0;
  });
  await expect.poll(heard, { timeout: 15_000 }).toEqual(Array.from({ length: last }, (_, index) => index + 1));
});

test('the room carries out the action of a view, which gets the result', async () => {
  expect(await room.client.run(nested, action)).toEqual(answerTo(nested));
  // Its address does not name it, so the answer goes to all.
  const plain = await room.view({ name: 'plain' });
  const call = `new Promise((done) => ZI2Dodeve.invokeMethod.callH5PluginAction('x', { n: 1 }, done))`;
  expect(await room.client.run(plain, call)).toEqual(answerTo(plain));
});

test.for(['course', 'www', 'velkina'] as const)('a frame of the school host %s calls its parent', async (host) => {
  const url = school.url(host, '/frame');
  expect(await inFrame(nested, url, action)).toEqual({ answer: answerTo(nested), isFromParent: true });
  expect(await inFrame(roomView, url, action)).toEqual({ answer: answerTo(), isFromParent: true });
});

test('the stand-in carries nothing else, and a stranger has none', async () => {
  const more = '[parent.ZI2Dodeve, parent.document, window.ZI2Dodeve].every((one) => one === undefined)';
  expect(await inFrame(nested, school.url('velkina', '/frame'), more)).toMatchObject({ answer: true });
  expect(await inFrame(nested, school.url('elsewhere', '/frame'), action)).toMatchObject({ answer: 'SecurityError' });
});
