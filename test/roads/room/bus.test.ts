/*
 * Checks which pages get an event on the bus, whom they see as its sender, and who gets the reply.
 * The first test sends a table of events between the window's page and two views, and compares
 * what each page heard with what the table predicts. The second adds the frames in the window's
 * page, one from the page's own site and one from another. The pages run the same listener script,
 * which gathers events in heard and replies in answers, so whatever one test leaves there in the
 * window's page is still there in the next.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { School } from '@school/server';
import { askFrames } from '@test/support/askFrames';
import { startTrialSchool } from '@test/support/trial/school';
import { openRoom, type Room } from './openRoom';

vi.setConfig({ testTimeout: 180_000, hookTimeout: 60_000 });

/** The sites of the frames in each page. A frame from another site has its own process. */
const sites = ['course', 'velkina'] as const;

let school: School;
let room: Room;
beforeAll(async () => {
  school = await startTrialSchool();
  // The constant listener is declared further down, which works because hooks run only after the
  // whole module has been evaluated.
  school.answer('/framed', { body: listener });
  // The frames follow the order of sites, so in the second test frames[1] belongs to sites[1].
  const frames = sites.map((site) => `<iframe src="${school.url(site, '/framed')}"></iframe>`);
  room = await openRoom(school, listener + frames.join(''));
});
afterAll(() => school.close());

/** Lists each event with its sender, answers events that expect an answer, and runs code for the top frame. */
const listener = `<script>
  ${askFrames}
  window.heard = [];
  window.answers = [];
  // The frames of views have no bus.
  window.ZI2Dodeve?.invokeEmitOn.on('note', (data, { sourceID, sourceContainer }) => heard.push([data, sourceID, sourceContainer]));
  window.ZI2Dodeve?.invokeEmitOn.on('ask', (data) => data.__callback__(data.text + '!'));
</script>`;

test('events reach exactly the pages that they are for, with their sender, and are answered once', async () => {
  const { client, run } = room;
  const pages = {
    window: room.page,
    room: await room.view({ name: 'room' }),
    child: await room.view({ name: 'child' }),
  };
  type Name = keyof typeof pages;
  const emit = (from: Name, ...args: string[]): Promise<unknown> =>
    client.run(pages[from], `ZI2Dodeve.invokeEmitOn.emit(${args.join(', ')})`);

  // The middle part holds the arguments after the data, as source text. Without a target, a view's
  // event reaches the window and all views, even its sender, but the window's event reaches only
  // the window. Names match in any case, a name wins over an id, and the target may also stand
  // fourth, after the place of the reply function.
  const cases: [from: Name, rest: string[], receivers: Name[]][] = [
    ['child', [], ['window', 'room', 'child']],
    ['window', [], ['window']],
    ['window', ['{ targetType: "browserView" }'], ['room', 'child']],
    ['child', ['{ targetName: "ROOM" }'], ['room']],
    ['child', ['"room"'], ['room']],
    ['child', ['{ targetName: "parent" }'], ['window']],
    ['room', ['{ targetType: "browserWindow" }'], ['window']],
    ['window', [`{ targetId: ${pages.child} }`], ['child']],
    ['window', [`{ targetName: "room", targetId: ${pages.child} }`], ['room']],
    ['window', ['"nobody"'], []],
    ['child', ['{ targetType: "mainProcess" }'], []],
    ['child', ['undefined', '"room"'], ['room']],
    // A page cannot send events in another page's name.
    ['child', ['{ targetName: "parent", _sourceID: 1, _sourceContainer: "browserWindow" }'], ['window']],
  ];
  for (const [index, [from, rest]] of cases.entries()) await emit(from, '"note"', String(index), ...rest);
  // This event goes to all pages and is the last one. A page that has got it has got all others that were for it.
  await emit('child', '"note"', '"end"');

  for (const name of Object.keys(pages) as Name[]) {
    // Builds what this page should have heard, in the order of sending. For room, that begins with
    // case 0 from the child view and case 2 from the window, as case 1 stays in the window.
    const wanted = cases.flatMap(([from, , receivers], index) =>
      receivers.includes(name) ? [[index, pages[from], from === 'window' ? 'browserWindow' : 'browserView']] : [],
    );
    // Gives false until the closing event has come, then the whole list, which waitFor passes on.
    const heard = await client.waitFor(async () => {
      const all = (await client.run(pages[name], 'heard')) as unknown[][];
      return all.some(([data]) => data === 'end') && all;
    });
    expect(heard, name).toEqual([...wanted, ['end', pages.child, 'browserView']]);
  }

  // Views and the window's own page get answers.
  const ask = (text: string, target: string): string[] => [
    '"ask"',
    `{ text: "${text}" }`,
    '(reply) => answers.push(reply)',
    target,
  ];
  await emit('child', ...ask('from the child', '"ROOM"'));
  await emit('window', ...ask('from the window', '"child"'));
  await emit('window', ...ask('once more', '"room"'));
  await client.waitFor(() => client.run(pages.child, 'answers.length > 0'));
  await client.waitFor(() => room.run('answers.length > 1'));
  expect(await client.run(pages.child, 'answers')).toEqual(['from the child!']);
  // The two replies come from different views and may arrive in either order, so they are sorted
  // before the comparison.
  expect(await room.run('answers.sort()')).toEqual(['from the window!', 'once more!']);
  expect(await client.run(pages.room, 'answers')).toEqual([]);

  // No lesson is being played here.
  const players = `Promise.all([
    ZI2Dodeve.signalPlayer.getAllSignals(),
    ZI2Dodeve.aiSignalPlayer.getAllSignals(),
    ZI2Dodeve.aiSignalPlayer.getRoomContainers(),
    ZI2Dodeve.aiSignalPlayer.getVideoThumbnail(),
    ZI2Dodeve.aiSignalPlayer.playAction({ action: 'send', data: { interactId: 1 } }).then(({ status }) => status),
    ZI2Dodeve.containerManager.close({ name: 'courseContainer', type: 1 }).catch((error) => error),
  ])`;
  // With no lesson, the players give empty results instead of failing. Only close rejects, and its
  // catch turns the error into a value, since Promise.all would otherwise lose the other answers.
  expect(await client.run(pages.child, players)).toEqual([[], [], [], {}, 1, '目标容器不存在']);

  // Events for the main process reach its listeners.
  await emit('child', '"syncMediaTimeStamp"', '{ timeStamp: 7 }', '"mainProcess"');
  const time = (): Promise<unknown> => room.run('ZI2Dodeve.invokeMethod.getMemoryData("media_time")');
  // A view sent the time and the window's page reads it, so the client keeps it outside both
  // pages.
  expect(await client.waitFor(time)).toEqual({ timeStamp: 7 });
  // The next test creates a view called room again, and a name can be used only once. It also
  // needs answers to be empty, while it clears heard itself.
  await run('ZI2Dodeve.bvManager.destroyAllBrowserView(), (answers = []), null');
});

test('frames in the room’s own page get its events, but only their own answers', async () => {
  const { client, run } = room;
  const view = await room.view({ name: 'room' });
  const inFrame = (index: number, code: string): Promise<unknown> =>
    run(`ask(frames[${index}], ${JSON.stringify(code)})`);
  // The host is worked out in the frame or page that asks, so each reply names its asker.
  const asked = `ZI2Dodeve.invokeEmitOn.emit('ask', { text: location.host }, (reply) => answers.push(reply), 'room')`;
  await run(asked);
  for (const index of [0, 1]) {
    await inFrame(index, asked);
    const { host } = new URL(school.url(sites[index], '/'));
    await client.waitFor(() => inFrame(index, 'answers.length > 0'));
    // The first frame and the window's page share a host, so their replies look alike. That each
    // list has exactly one entry shows that neither got the other's.
    expect(await inFrame(index, 'answers')).toEqual([`${host}!`]);
  }
  expect(await run('answers')).toEqual([`${new URL(school.url('course', '/')).host}!`]);
  await run('heard = []');
  await client.run(view, `ZI2Dodeve.invokeEmitOn.emit('note', 'to all')`);
  const note = ['to all', view, 'browserView'];
  for (const index of [0, 1]) await expect.poll(() => inFrame(index, 'heard.at(-1)')).toEqual(note);
  // The list was emptied before the event, so a single entry shows that the page did not hear it
  // again by way of its frames.
  expect(await run('heard')).toEqual([note]);
});
