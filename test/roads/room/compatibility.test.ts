// Pages in views that were written for other clients.
import { beforeAll, expect, test, vi } from 'vitest';
import { heapReport, pluginActionRelay } from '@/common/application/windows/offered/viewScripts';
import { schoolOfFile } from '@test/support/home';
import { openRoom, type Room } from './openRoom';

vi.setConfig({ testTimeout: 120_000, hookTimeout: 120_000 });

const school = await schoolOfFile();
let room: Room;
let nested: number;
let roomView: number;

/** A frame that runs its page's code. It answers and checks the sender as ordinary pages do. */
const frame = `<script>
  addEventListener('message', async ({ data, source }) => {
    const answer = await (async () => eval(data))().catch((error) => error.name);
    parent.postMessage({ answer, isFromParent: source === parent }, '*');
  });
</script>`;

/**
 * Listens before the frame loads and sends the code only after its load event, when the frame's
 * own listener exists. Messages from other frames are ignored by their source. Frames are not
 * removed, so the newest one is the last in the page.
 */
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

/**
 * In a view that is not inside a frame, parent is the window itself, so the same text works in a
 * view and in a frame.
 */
const action = `new Promise((done) => parent.h5PluginAction('x', { n: 1 }, done))`;
/**
 * The containerId is added only if one is given. answerTo(7) has the params { n: 1, containerId: 7
 * }, and answerTo() has just { n: 1 }.
 */
const answerTo = (containerId?: number) => ({ action: 'x', params: { n: 1, ...(containerId && { containerId }) } });

// The order is the point here: three records are sent while there is no room view yet. The room
// then answers actions by returning what it got, and collects the records it hears.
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

test('when the room opens, it first gets the log records that were sent before, in order', async () => {
  // The number goes on from the three records sent in beforeAll. Each attempt sends one more until
  // the room has heard something. After two attempts last is 5, and the room must have [1, 2, 3,
  // 4, 5], without gaps or repeats.
  let last = 3;
  const heard = () => room.client.run(roomView, 'records') as Promise<number[]>;
  await room.client.waitFor(async () => {
    await room.client.run(nested, `ZI2Dodeve.invokeMethod.liveStatlog({ n: ${++last} })`);
    return (await heard()).length > 0;
  });
  await expect.poll(heard).toEqual(Array.from({ length: last }, (_, index) => index + 1));
});

test('a view can ask the room to carry out an action, and gets the result', async () => {
  expect(await room.client.run(nested, action)).toEqual(answerTo(nested));
});

test('views without a name in their address ask at the same time, and each gets its own result', async () => {
  const views = [await room.view({ name: 'one' }), await room.view({ name: 'other' })];
  // The text is built once, so both views get the same fixed time, and a request could not be told
  // from the other by its time. A view that also received the other's result would have two
  // entries.
  const call = `new Promise((done) => {
    Date.now = () => ${Date.now() + 3_600_000};
    window.results = [];
    ZI2Dodeve.invokeMethod.callH5PluginAction('x', { n: 1 }, (result) => done(results.push(result)));
  })`;
  for (const view of views) await room.client.run(view, call);
  for (const view of views) expect(await room.client.run(view, 'results')).toEqual([answerTo(view)]);
});

test('scripts for views carry the actions of a view without a parent to the room, and report its memory', async () => {
  const view = await room.view({ name: 'alone' });
  // The relay's code runs first in the same call, so the action already finds it.
  expect(await room.client.run(view, `${pluginActionRelay} ${action}`)).toEqual(answerTo(view));
  // Replaces the view's emit before the report runs, so the promise ends with the arguments that
  // the report would have sent.
  const report = `new Promise((done) => {
    ZI2Dodeve.invokeEmitOn.emit = (...event) => done(event);
    ${heapReport}
  })`;
  const heap = expect.objectContaining({ containerId: view, usedJSHeapSize: expect.any(Number) as number }) as object;
  expect(await room.client.run(view, report)).toEqual(['__BVPrefLog__', heap, 'mainProcess']);
});

test.for(['course', 'www', 'velkina'] as const)('a frame of the school host %s can call its parent', async (host) => {
  const url = school.url(host, '/frame');
  // From the nested view the action goes on to the room and carries the view's id. The room's own
  // view answers directly, so there the id is missing.
  expect(await inFrame(nested, url, action)).toEqual({ answer: answerTo(nested), isFromParent: true });
  expect(await inFrame(roomView, url, action)).toEqual({ answer: answerTo(), isFromParent: true });
});

// Each row has a host, the code for the frame and its answer; a thrown error is answered by its
// name. The loop that climbs nine times ends at the top window, because the parent of the top
// window is that window itself.
test.for([
  ['velkina', 'parent.ZI2Dodeve', 'SecurityError'],
  ['velkina', 'parent.document', 'SecurityError'],
  ['velkina', 'typeof ZI2Dodeve', 'undefined'],
  ['velkina', 'parent.frames[parent.length - 1] === window', true],
  ['velkina', 'let above = window; for (let n = 0; n < 9; n++) above = above.parent; above === top', true],
  ['velkina', 'parent.location = "javascript:1"', 'SecurityError'],
  ['elsewhere', action, 'SecurityError'],
  ['elsewhere', 'top[0].parent.h5PluginAction', 'SecurityError'],
] as const)('in a frame of the host %s, %s is %s', async ([host, code, answer]) => {
  expect(await inFrame(nested, school.url(host, '/frame'), code)).toMatchObject({ answer });
});
