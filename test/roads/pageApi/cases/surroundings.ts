import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll } from 'vitest';
import type { WindowInfo } from '@test/support/control';
import type { Surroundings } from './types';

/** A folder for the files of the cases, which is deleted after the tests. */
export const folder = mkdtempSync(join(tmpdir(), 'page-api-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

/** Comes first in the search path, so that no test sends real pings, which would take time. */
export const programs = mkdtempSync(join(folder, 'programs-'));
writeFileSync(join(programs, 'ping'), '#!/bin/sh\nexit 0\n', { mode: 0o755 });

export const home = ({ client }: Surroundings): Promise<WindowInfo> =>
  client.waitFor(async () => (await client.windows()).find(({ url }) => url.includes('/home')));

export const windowOf = async ({ client, window }: Surroundings): Promise<WindowInfo | undefined> =>
  (await client.windows()).find(({ id }) => id === window);

export const isGone = (around: Surroundings): Promise<unknown> =>
  around.client.waitFor(async () => !(await windowOf(around)));

/** From now on, the home page lists the events with this name. */
export async function listenAtHome(around: Surroundings, name: string): Promise<void> {
  const { pageId } = await home(around);
  await around.client.run(
    pageId,
    `window.heard = []; KCefClient.addEventListener('${name}', (payload) => heard.push(payload))`,
  );
}

export async function heardAtHome(around: Surroundings): Promise<unknown[]> {
  const { pageId } = await home(around);
  return around.client.waitFor(async () => {
    const heard = (await around.client.run(pageId, 'heard')) as unknown[];
    return heard.length > 0 ? heard : null;
  });
}

/** Checks that the page has got no reply. It makes a new call, whose reply must be the first. */
export async function hearsNothing({ client, page }: Surroundings): Promise<void> {
  await client.run(page, 'KCefClient.invokeMethod("isPC")');
  const heard = await client.waitFor(async () => {
    const all = (await client.run(page, 'heard')) as [name: string][];
    return all.some(([name]) => name === 'ReisPC') ? all : null;
  });
  if (heard.length > 1) throw new Error(`heard ${JSON.stringify(heard)}`);
}
