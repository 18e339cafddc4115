import { statSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { LOCAL_HOST } from '../addresses/hosts';
import { HANGS_AFTER_MS } from '../browser/patience';
import type { Pipe } from '../browser/pipe';
import { cacheHolders } from '../browser/profile';

/** The browser writes its cookies every 30 seconds, or at once when this many changes have come together. */
const MANY_CHANGES = 512;

/** If the browser has not begun to write by then, it does not follow that rule any more. */
const BEGINS_WITHIN_MS = 2000;

/** The second one is that of Windows, and of newer browsers on macOS. */
const PLACES = ['Cookies', 'Network/Cookies'];

const look = (file: string) => statSync(file, { throwIfNoEntry: false });

/**
 * Makes the browser write all cookies to its disk now, and waits until it has done so. There is no command for it, so
 * one cookie, which no page gets, is changed often enough.
 */
export async function writeCookies(pipe: Pipe, session: string, profile: string): Promise<void> {
  const files = cacheHolders(profile).flatMap((folder) => PLACES.map((place) => join(folder, place)));
  const times = files.map((file) => look(file)?.mtimeMs);
  // While the browser writes, the file has a journal beside it.
  const isWriting = (): boolean => files.some((file) => look(`${file}-journal`)?.size);
  const isWritten = (): boolean => !isWriting() && files.some((file, index) => look(file)?.mtimeMs !== times[index]);
  const cookie = { name: 'written', url: `https://${LOCAL_HOST}/.client-cookies`, expires: Date.now() / 1000 + 60 };
  const cookies = Array.from({ length: MANY_CHANGES }, (_, index) => ({ ...cookie, value: String(index) }));
  await pipe.send('Network.setCookies', { cookies }, session);
  const began = performance.now();
  while (!isWritten() && performance.now() < began + (isWriting() ? HANGS_AFTER_MS : BEGINS_WITHIN_MS)) await pause(5);
}
