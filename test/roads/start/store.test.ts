import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { School } from '@school/server';
import { startClient, type Client } from '@test/support/client';
import { testFolder } from '@test/support/tracks';
import { startTrialSchool } from '@test/support/trial/school';

vi.setConfig({ testTimeout: 180_000 });

let school: School;
beforeAll(async () => {
  school = await startTrialSchool();
});
afterAll(() => school.close());

type Write = (key: string, value: unknown) => Promise<unknown>;

/** Three writers: the main process, the home page, and a page of another school host in its own window. */
async function writersOf(client: Client): Promise<Write[]> {
  const home = await client.waitFor(
    async () => (await client.windows()).find(({ url, visible }) => visible && url.includes('/home')),
    60_000,
  );
  const other = await client.do('open', { url: school.url('velkina') }, 60_000);
  const fromPage =
    (page: number): Write =>
    (key, value) =>
      client.run(page, `KCefClient.localData.set(${JSON.stringify(key)}, ${JSON.stringify(value)})`);
  return [(key, value) => client.do('store', { set: { [key]: value } }), fromPage(home.pageId), fromPage(other.pageId)];
}

const fileOf = (dataDir: string): string => join(dataDir, 'appData/korvani/config.json');
const contentOf = async (dataDir: string): Promise<Record<string, unknown>> =>
  JSON.parse(await readFile(fileOf(dataDir), 'utf8')) as Record<string, unknown>;

test('two pages and the main process write to the store in turns, and nothing is lost', async () => {
  const client = await startClient({ school });
  const writers = await writersOf(client);
  const written: Record<string, unknown> = {};
  for (let turn = 0; turn < 100; turn++) {
    await Promise.all(
      writers.map((write, who) => {
        const value = { turn, who, text: '课'.repeat(turn) };
        written[`turn-${turn}-${who}`] = value;
        return write(`turn-${turn}-${who}`, value);
      }),
    );
  }
  expect(await contentOf(client.dataDir)).toMatchObject(written);

  // Each page sees the latest value of the others at once, even if it has read the value before.
  const [home, other] = await client.windows();
  const read = (page: number): Promise<unknown> => client.run(page, 'KCefClient.localData.get("shared")');
  for (const [turn, write] of writers.entries()) {
    await write('shared', turn);
    expect([await client.do('store', { get: 'shared' }), await read(home.pageId), await read(other.pageId)]).toEqual([
      turn,
      turn,
      turn,
    ]);
  }
});

test('a client that is killed again and again keeps every value whose writing it has confirmed', async () => {
  const dataDir = await testFolder();
  const answered: Record<string, unknown> = {};
  for (let round = 1; round <= 4; round++) {
    const client = await startClient({ school, dataDir });
    const [key, value] = Object.entries(answered).at(-1) ?? ['nothing yet', null];
    expect(await client.do('store', { get: key })).toBe(value);
    const writers = await writersOf(client);
    let count = 0;
    let enough = (): void => {};
    const busy = new Promise<void>((done) => (enough = done));
    const working = writers.map(async (write, who) => {
      for (let turn = 0; ; turn++) {
        const key = `round-${round}-${who}-${turn}`;
        // The value is so large that a kill can happen while the file is being written.
        const value = `${turn} `.repeat(2000);
        await write(key, value);
        answered[key] = value;
        if (++count === 40 * round) enough();
      }
    });
    const stopped = Promise.allSettled(working);
    await busy;
    await client.kill();
    await stopped;
    expect(await contentOf(dataDir)).toMatchObject(answered);
  }
  expect((await readdir(join(dataDir, 'appData/korvani'))).filter((name) => name.includes('damaged'))).toEqual([]);
});
