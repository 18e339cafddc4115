/*
 * Unpacks archives in a running client, once to check names and contents and once to check speed
 * and memory. The first test goes the way of a page: it fetches the archive from the school, saves
 * it with the page's `FileManager` and has the client unpack it. The second puts a large archive
 * straight on the disk and measures how quickly a page gets answers meanwhile. Both use one
 * school, but each starts its own client.
 */
import { randomBytes } from 'node:crypto';
import { readdir, readFile, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { zipOf } from '@test/support/archives';
import type { School } from '@school/server';
import { type Client, startClient } from '@test/support/client';
import { clientPath } from '@test/support/clientSystem';
import { homeWindow, patience } from '@test/support/home';
import { startTrialSchool } from '@test/support/trial/school';

vi.setConfig({ testTimeout: 180_000 });

let school: School;
beforeAll(async () => {
  school = await startTrialSchool();
});
afterAll(() => school.close());

test('course-ware from the school is unpacked unchanged, and never outside of its folder', async () => {
  // `ignoreBase` drops the outer `pkg` only, so `pkg/pkg/a` must end up as `out/pkg/a`.
  const entries = [
    { name: 'pkg/index.html', content: '<h1>' },
    { name: 'pkg/pkg/a', content: 'a' },
  ];
  school.answer('/good.zip', { body: await zipOf(entries) });
  // The bad entry comes last, after valid ones. Unpacked into `lesson/out` it would become
  // `lesson/evil`, which is why the whole `lesson` folder is listed below.
  school.answer('/evil.zip', { body: await zipOf([...entries, { name: '../evil', content: '' }]) });
  const client = await startClient({ school });
  const home = await homeWindow(client);
  const folder = join(client.dataDir, 'lesson');
  const fetchAndUnpack = async (name: string): Promise<void> => {
    const archive = clientPath(join(client.dataDir, name));
    const load = `fetch('/${name}').then((answer) => answer.arrayBuffer()).then((bytes) => new Promise((done) => {
      new KCefClient.FileManager().writeFile({ path: ${JSON.stringify(archive)}, content: new Uint8Array(bytes) }, done);
    }))`;
    expect(await client.run(home.pageId, load)).toMatchObject({ data: { result: true } });
    await client.do('unpack', { archive, target: clientPath(join(folder, 'out')), ignoreBase: true });
  };

  await fetchAndUnpack('good.zip');
  await expect(fetchAndUnpack('evil.zip')).rejects.toThrow('leads out of its folder');
  expect(await readdir(folder, { recursive: true })).toEqual(['out', 'out/index.html', 'out/pkg', 'out/pkg/a']);
  expect(await readFile(join(folder, 'out/pkg/a'), 'utf8')).toBe('a');
});

const MB = 1024 ** 2;

/** The most memory that the client's process has used so far, in MB. */
async function peakOf({ pid }: Client): Promise<number> {
  // Linux gives this peak in kB, so 204,800 becomes 200 MB. It never falls, so a difference
  // between two readings shows only growth beyond the earlier peak.
  const status = await readFile(`/proc/${pid}/status`, 'utf8');
  return Number(/VmHWM:\s+(\d+)/.exec(status)?.[1]) / 1024;
}

test('while 500 MB are unpacked, pages get their answers as before', async () => {
  const client = await startClient({ school });
  const { pageId } = await client.do('open', { url: school.url('course') }, patience);
  // Parts that are compressed one by one are unpacked as one file. Half of it can be compressed, as in real packages.
  const part = Buffer.concat([randomBytes(5 * MB), Buffer.alloc(5 * MB, 'course ware ')]);
  const archive = join(client.dataDir, 'large.gzip');
  // 50 parts of 10 MB each make the 500 MB.
  await writeFile(archive, Array(50).fill(gzipSync(part)));

  /** Reads values from the main process again and again, for so long. Returns the times in ms. */
  const askFor = (ms: number): Promise<unknown> =>
    client.run(
      pageId,
      `(async () => {
        const times = [];
        for (const end = performance.now() + ${ms}; performance.now() < end; ) {
          const start = performance.now();
          KCefClient.CommonData.getRuntimeConfig();
          times.push(performance.now() - start);
          await new Promise((done) => setTimeout(done));
        }
        return times;
      })()`,
    );
  const before = (await askFor(1000)) as number[];
  const memory = await peakOf(client);
  let isDone = false;
  const target = join(client.dataDir, 'out');
  const unpacking = client
    .do('unpack', { archive: clientPath(archive), target: clientPath(target) }, 60_000)
    .then(() => (isDone = true));
  const during: number[] = [];
  // Rounds of 100 ms are short, so asking stops soon after the unpacking is done.
  while (!isDone) during.push(...((await askFor(100)) as number[]));
  await unpacking;

  // The median, so that a few slow answers do not decide. Of five sorted times it is the third.
  const middle = (times: number[]): number => times.sort((a, b) => a - b)[times.length >> 1];
  expect(during.length).toBeGreaterThan(20);
  // If the median was 2 ms before, it must stay below 16 ms.
  expect(middle(during)).toBeLessThan(3 * middle(before) + 10);
  // Far less than the 500 MB, so the content cannot be held in memory as a whole.
  expect((await peakOf(client)) - memory).toBeLessThan(150);
  const { size } = await stat(join(target, 'large'));
  expect(size).toBe(500 * MB);
});
