/*
 * Checks that `LocalStorage` reads back the list that was saved last, and gives undefined while
 * there is no file.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { APP_USER_LOCAL_CACHE_PATH } from '@/config/paths';
import { LocalStorage } from './krvLocalStorage';

it('gives back what was saved, and nothing without a file', async () => {
  const path = join(APP_USER_LOCAL_CACHE_PATH, 'krvLocalStorage.json');
  const storage = new LocalStorage(path);
  expect(await storage.readFile()).toBeUndefined();
  // The next save must replace this list, not add to it.
  storage.createFile([[{ key: 'a', val: 'old' }]]);
  const entries = [[{ key: 'a', val: '课' }]];
  storage.createFile(entries);
  expect(await storage.readFile()).toEqual(entries);
  expect(JSON.parse(readFileSync(path, 'utf8'))).toEqual(entries);
});
