// Cleans up after roads: ends their clients, removes their folders, and keeps pictures and logs of roads that failed.
// Also fails a road if one of its pages had an uncaught error or a warning of Vue.
import { copyFile, mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join, resolve } from 'node:path';
import { afterAll, afterEach, beforeEach, type RunnerTestCase, type RunnerTestSuite } from 'vitest';
import { proofOf } from '@/shell/app/claim';
import type { Client } from './client';
import { browsersOf } from './windows/client';

/** The clients of this test file. Clients that have ended stay here, since their output may show why a road failed. */
export const clients = new Set<Client>();
const folders: string[] = [];

/** Makes an empty folder, which is deleted at the end of the test file. */
export async function testFolder(): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), 'road-'));
  folders.push(folder);
  return folder;
}

/** The faults of all pages since the last test ended. */
export const pageFaults: string[] = [];
const expectedFaults: (string | RegExp)[] = [];

/** The pages of this test have a fault with this text on purpose. */
export const expectPageFault = (text: string | RegExp): void => void expectedFaults.push(text);

const isUnexpected = (fault: string): boolean =>
  !expectedFaults.some((text) => (typeof text === 'string' ? fault.includes(text) : text.test(fault)));

function judgeFaults(): void {
  const faults = pageFaults.splice(0).filter(isUnexpected);
  expectedFaults.length = 0;
  if (faults.length > 0) throw new Error(`A page had a fault: ${[...new Set(faults)].join('\n')}`);
}

const words = (text: string) => text.replace(/[^\p{L}\p{N}]+/gu, '-').replace(/^-|-$/g, '');

async function keepTracks(client: Client, folder: string): Promise<void> {
  await mkdir(folder, { recursive: true });
  const events = client.events.map((event) => JSON.stringify(event)).join('\n');
  await writeFile(join(folder, 'output.txt'), `${client.output}\n--- events ---\n${events}\n`);
  // Files come and go while the client lives.
  const files = await readdir(client.dataDir, { recursive: true }).catch(() => []);
  const logs = files.filter((file) => file.endsWith('.log'));
  await Promise.allSettled(logs.map((file) => copyFile(join(client.dataDir, file), join(folder, basename(file)))));
  // A client that hangs or has ended returns no pictures.
  const windows = await client.do('windows', {}, 3000).catch(() => []);
  for (const { id } of windows) {
    const picture = await client.do('picture', { window: id }, 3000).catch(() => null);
    if (picture) await writeFile(join(folder, `window-${id}.png`), picture, 'base64');
  }
}

/** Ends a client and its browser, which would otherwise go on writing for seconds, into a folder that is deleted. */
async function endWhole(client: Client): Promise<void> {
  const children = await readFile(`/proc/${client.pid}/task/${client.pid}/children`, 'utf8').catch(() => '');
  const browsers = [...children.split(' ').filter(Boolean).map(Number), ...browsersOf(client.pid)];
  await client.kill();
  for (const browser of browsers) {
    try {
      process.kill(browser, 'SIGKILL');
    } catch {
      // The browser has ended with the client.
    }
  }
}

/** A killed client leaves a file outside of its folder, which the next client there would remove. */
async function removeProof({ dataDir }: Client): Promise<void> {
  const claim = await readFile(join(dataDir, 'appData/korvani/claim'), 'utf8').catch(() => '');
  if (claim) await rm(proofOf(claim), { force: true });
}

async function end(ending: Client[]): Promise<void> {
  await Promise.all(ending.map(endWhole));
  await Promise.all(ending.map(removeProof));
  for (const client of ending) clients.delete(client);
}

let ofTheFile = new Set<Client>();
beforeEach(() => {
  ofTheFile = new Set(clients);
});

/** Keeps the tracks of all clients if this test, or what comes before all tests of its file, has failed. */
async function keepTracksIfFailed({
  name,
  fullName = name,
  result,
}: Readonly<RunnerTestCase | RunnerTestSuite>): Promise<void> {
  const results = resolve('test-results', words(fullName));
  const hasFailed = result?.state === 'fail' || pageFaults.some(isUnexpected);
  // If the second try passes, the tracks of the first one stay.
  if (hasFailed || !result?.retryCount) await rm(results, { recursive: true, force: true });
  if (!hasFailed) return;
  await Promise.all([...clients].map((client, index) => keepTracks(client, join(results, `client-${index + 1}`))));
}

afterEach(async ({ task }) => {
  await keepTracksIfFailed(task);
  await end([...clients].filter((client) => !ofTheFile.has(client)));
  judgeFaults();
});

// eslint-disable-next-line no-empty-pattern -- The test runner accepts no other first parameter.
afterAll(async ({}, file) => {
  await keepTracksIfFailed(file);
  await end([...clients]);
  // On systems without /proc, the browser may outlive the client for a moment and still write files.
  const options = { recursive: true, force: true, maxRetries: 20, retryDelay: 100 };
  await Promise.all(folders.map((folder) => rm(folder, options)));
  judgeFaults();
});
