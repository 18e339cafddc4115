import { expect, test } from 'vitest';
import type { HostPage } from '@/shell';
import { FakePage } from '@test/support/fakeWindow';
import { HomeStorage, type StorageEntry } from './homeStorage';

const ONLINE = 'https://www.korvani.test/home';
const OFFLINE = 'https://client.invalid/static/offline/index.html';

test('after a sign-out at the start, no page knows the last pupil, even if the offline page comes first', async () => {
  let saved: unknown = [
    [
      { key: 'auto_login', val: 'false' },
      { key: 'win_student_userInfo', val: '{}' },
    ],
  ];
  const file = { createFile: (data: unknown) => void (saved = data), readFile: async () => saved };
  const records = { get: () => undefined, del: () => true };
  const storage = new HomeStorage(file as ConstructorParameters<typeof HomeStorage>[0], records);
  expect(await storage.staysSignedIn()).toBe(false);
  await storage.beginSignedOut();
  await storage.readyForOffline();
  expect(storage.take(OFFLINE)).toEqual([
    { key: 'win_student_userInfo', val: null },
    { key: 'auto_login', val: 'false' },
  ]);
  expect(storage.take(ONLINE)).toEqual([
    { key: 'win_student_userInfo', val: null },
    { key: 'is_login', val: null },
    { key: 'auto_login', val: 'false' },
  ]);
  // Meanwhile the next pupil may have signed in.
  expect(storage.take(ONLINE)).toEqual([]);
});

test('changes made in the offline page reach the online page, even if its first load fails', async () => {
  let saved: unknown;
  const file = { createFile: (data: unknown) => void (saved = data), readFile: async () => saved };
  const storage = new HomeStorage(file as ConstructorParameters<typeof HomeStorage>[0], {
    get: () => undefined,
    del: () => true,
  });
  let entries: StorageEntry[] = [{ key: 'speed', val: '1' }];
  const page = Object.assign(new FakePage(), {
    url: () => OFFLINE,
    run: async () => {
      storage.arrived(page, [entries]);
      return true;
    },
  }) as unknown as HostPage;
  const goOffline = async (): Promise<void> => {
    await storage.readyForOffline();
    expect(storage.take(ONLINE)).toEqual([]);
    expect(storage.take(OFFLINE)).toEqual(expect.any(Array));
    storage.begun(OFFLINE, entries);
  };

  await goOffline();
  entries = [{ key: 'speed', val: '2' }];
  await storage.leaveOffline(page);
  await goOffline();
  await storage.leaveOffline(page);
  expect(storage.take(ONLINE)).toEqual(entries);

  // The online page has the changes now, so it does not get them again.
  await goOffline();
  await storage.leaveOffline(page);
  expect(storage.take(ONLINE)).toEqual([]);
});

test('no later offline page gets what a game had stored when the last one was left', async () => {
  const speed = (val: string): StorageEntry => ({ key: 'speed', val });
  const game = { key: 'level', val: '1' };
  let saved: unknown = [[speed('1')]];
  const file = { createFile: (data: unknown) => void (saved = data), readFile: async () => saved };
  const storage = new HomeStorage(file as ConstructorParameters<typeof HomeStorage>[0], {
    get: () => undefined,
    del: () => true,
  });
  const page = Object.assign(new FakePage(), { url: () => OFFLINE }) as unknown as HostPage;
  await storage.readyForOffline();
  storage.take(OFFLINE);
  storage.begun(OFFLINE, [game, speed('1')]);
  storage.arrived(page, [[game, speed('2')]]);
  expect(saved).toEqual([[speed('2')]]);
});
