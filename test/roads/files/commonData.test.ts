/*
 * Checks that the lesson's data is shared between pages and outlasts a killed client. Two pages of
 * one client write and read through `CommonData`, while the test also reads the client's store
 * directly. At the end the client is killed in the middle of writing, and its file is read from
 * the disk.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { School } from '@school/server';
import { startClient } from '@test/support/client';
import { patience } from '@test/support/home';
import { startTrialSchool } from '@test/support/trial/school';

vi.setConfig({ testTimeout: 180_000 });

let school: School;
beforeAll(async () => {
  school = await startTrialSchool();
});
afterAll(() => school.close());

test("when a page writes the lesson's data, all other pages see it at once, and so does the next start", async () => {
  const client = await startClient({ school });
  const [room, other] = await Promise.all([
    client.do('open', { url: school.url('course') }, patience),
    client.do('open', { url: school.url('velkina') }, patience),
  ]);
  // The code becomes the body of a function, so it needs a `return` to give a value.
  const lesson = (page: { pageId: number }, code: string): Promise<unknown> =>
    client.run(page.pageId, `(({ CommonData }) => { ${code} })(KCefClient)`);
  const stored = (name: string): Promise<unknown> => client.do('store', { get: `LocalCommonData_${name}` });

  const initData = { title: '数学', streams: [1, 2] };
  await lesson(room, `CommonData.setInitData(${JSON.stringify(initData)}); CommonData.setLiveRoomId("1001")`);
  // The store holds strings, and the page gets the number 1001 back.
  expect([await stored('initRoomData'), await stored('liveRoomId')]).toEqual([JSON.stringify(initData), '1001']);
  expect(await lesson(other, 'return [CommonData.getInitData(), CommonData.liveRoomId]')).toEqual([initData, 1001]);
  expect(await lesson(other, 'return CommonData.getRuntimeConfig().appName')).toBe('korvani');

  // Lists from page frameworks can contain functions and objects with their own `toJSON`.
  await lesson(room, 'CommonData.setUserlist([{ uid: 1, greet() {} }, () => {}, { toJSON: () => "own" }])');
  // As in JSON, the function `greet` is dropped, a function in the list becomes null, and `toJSON`
  // supplies the last value.
  const users = [{ uid: 1 }, null, 'own'];
  for (const page of [room, other]) {
    await expect.poll(() => lesson(page, 'return CommonData.getUserList()')).toEqual(users);
  }

  // Both pages write at the same time, under keys from `0-0` to `1-49`. None of these 100 may be
  // lost.
  for (let turn = 0; turn < 50; turn++) {
    await Promise.all(
      [room, other].map((page, who) => lesson(page, `CommonData.setGeneralData("${who}-${turn}", { turn: ${turn} })`)),
    );
  }
  // A write is under way while the client ends.
  void lesson(room, 'for (let turn = 0; ; turn++) CommonData.setGeneralData("late", turn)').catch(() => undefined);
  // The loop in the page never ends, so once its first value is stored, the kill falls among
  // further writes.
  await client.waitFor(() => stored('late'));
  await client.kill();

  const file = join(client.dataDir, 'appData/korvani/config.json');
  // Parsing would already fail if the kill had cut the file short.
  const content = JSON.parse(await readFile(file, 'utf8')) as Record<string, unknown>;
  expect(content.LocalCommonData_liveRoomId).toBe('1001');
  const values = Object.keys(content).filter((key) => /^LocalCommonData_[01]-\d+$/.test(key));
  expect(values).toHaveLength(100);
});
