import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { School } from '@school/server';
import { startTrialSchool } from '@test/support/trial/school';
import { openRoom } from './openRoom';

vi.setConfig({ testTimeout: 180_000, hookTimeout: 60_000 });

let school: School;
beforeAll(async () => {
  school = await startTrialSchool();
});
afterAll(() => school.close());

/** Notes each event with its sender, and answers those that want an answer. */
const listener = `<script>
  window.heard = [];
  window.answers = [];
  ZI2Dodeve.invokeEmitOn.on('note', (data, { sourceID, sourceContainer }) => heard.push([data, sourceID, sourceContainer]));
  ZI2Dodeve.invokeEmitOn.on('ask', (data) => data.__callback__(data.text + '!'));
</script>`;

test('events reach whom they are for, with their sender, and answers come back once', async () => {
  const room = await openRoom(school, listener);
  const { client } = room;
  const pages = {
    window: room.page,
    room: await room.view({ name: 'room' }),
    child: await room.view({ name: 'child' }),
  };
  type Name = keyof typeof pages;
  const emit = (from: Name, ...args: string[]): Promise<unknown> =>
    client.run(pages[from], `ZI2Dodeve.invokeEmitOn.emit(${args.join(', ')})`);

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
    // Nobody speaks for another page.
    ['child', ['{ targetName: "parent", _sourceID: 1, _sourceContainer: "browserWindow" }'], ['window']],
  ];
  for (const [index, [from, rest]] of cases.entries()) await emit(from, '"note"', String(index), ...rest);
  // The last event for each page: what comes after it was not for that page.
  await emit('child', '"note"', '"end"');

  for (const name of Object.keys(pages) as Name[]) {
    const wanted = cases.flatMap(([from, , receivers], index) =>
      receivers.includes(name) ? [[index, pages[from], from === 'window' ? 'browserWindow' : 'browserView']] : [],
    );
    const heard = await client.waitFor(async () => {
      const all = (await client.run(pages[name], 'heard')) as unknown[][];
      return all.some(([data]) => data === 'end') && all;
    });
    expect(heard, name).toEqual([...wanted, ['end', pages.child, 'browserView']]);
  }

  // Answers find their way to views and to the window's own page.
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
  expect(await room.run('answers.sort()')).toEqual(['from the window!', 'once more!']);
  expect(await client.run(pages.room, 'answers')).toEqual([]);

  // What is for the main process reaches those who listen there.
  await emit('child', '"syncMediaTimeStamp"', '{ timeStamp: 7 }', '"mainProcess"');
  const time = (): Promise<unknown> => room.run('ZI2Dodeve.invokeMethod.getMemoryData("media_time")');
  expect(await client.waitFor(time)).toEqual({ timeStamp: 7 });
});
