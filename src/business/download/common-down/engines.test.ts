import { randomBytes } from 'node:crypto';
import { existsSync } from 'node:fs';
import { mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { pack } from '@/common/system/archive';
import { APP_HOME_PATH, APP_USER_LOCAL_TEMP_PATH, STATIC_PATH } from '@/config/paths';
import type { Answer, Answerer } from '@school/answers';
import { startSchool } from '@school/server';
import { enrol } from '@test/support/units';
import { BatchDownload, CommonDown, downloadFile } from './index';
import { download as sessionDownload } from './sessionDownload';

const school = await enrol(await startSchool());
const folder = join(APP_USER_LOCAL_TEMP_PATH, 'engines');
const answer = (path: string | RegExp, given: Answer | Answerer) => onTestFinished(school.answer(path, given));

beforeEach(async () => {
  school.requests.length = 0;
  await mkdir(folder, { recursive: true });
  return () => rm(folder, { recursive: true });
});

describe.each([false, true])('a batch with nativeDownload %s', (nativeDownload) => {
  const names = Array.from({ length: 10 }, (_, index) => `${index}.ts`);
  const list = names.map((fileName) => ({ url: school.url('www', `/${fileName}`), targetPath: folder, fileName }));

  function batchOf(whenErrorStop = false) {
    answer(/\.ts$/, { body: 'segment' });
    const events: string[] = [];
    const callback = (...[event]: [string, ...unknown[]]) => void (event !== 'onProgress' && events.push(event));
    return {
      events,
      batch: new BatchDownload({ nativeDownload, list, config: { parallel: 2, whenErrorStop }, callback }),
    };
  }

  it('reports each file and the end', async () => {
    const { batch, events } = batchOf();
    await batch.start();
    expect(events).toEqual([...Array<string>(nativeDownload ? 10 : 9).fill('onEndSingle'), 'onEnd']);
    expect(await readdir(folder)).toEqual(names);
  });

  it('goes on after a failed file, but does not report an end', async () => {
    const { batch, events } = batchOf();
    answer('/3.ts', { body: 'segment', cut: true });
    await batch.start();
    expect(events.toSorted()).toEqual([...Array<string>(9).fill('onEndSingle'), 'onError']);
    expect(await readdir(folder)).toEqual(names.toSpliced(3, 1));
  });

  it('keeps only finished files when it is stopped', async () => {
    const { batch, events } = batchOf();
    answer(/[45]\.ts$/, { body: 'seg', endless: true });
    const run = batch.start();
    await vi.waitFor(
      async () => expect((await readdir(folder)).slice(4)).toEqual(['4.ts.partial', '5.ts.partial']),
      10_000,
    );
    batch.stop();
    await run;
    expect(await readdir(folder)).toEqual(names.slice(0, 4));
    expect([events.length, school.requests.length]).toEqual([4, 6]);
  });
});

it('unpacks an archive for a page, into the client’s own folders only', async () => {
  await mkdir(join(folder, 'top'));
  await writeFile(join(folder, 'top/index.html'), 'page');
  await pack(join(folder, 'top'), join(folder, 'source.zip'), { kind: 'zip' });
  answer('/a.zip', { body: await readFile(join(folder, 'source.zip')) });
  const directory = join(folder, 'out');
  const config = { url: school.url('www', '/a.zip'), tempDirectory: folder, filename: 'a', directory };
  expect(await downloadFile(config)).toEqual({ status: 0, data: directory });
  expect(await readdir(directory)).toEqual(['index.html']);
  const plain = school.url('elsewhere', '/a.zip').replace('https:', 'http:');
  for (const [url, reason] of [
    [school.url('www', '/none.zip'), 'Response status was 404'],
    [plain, `Not over https: ${plain}`],
  ]) {
    const errmsg = `文件下载失败！请检查您的网络状况 ${reason}`;
    expect(await downloadFile({ ...config, url })).toEqual({ status: 1, errmsg, data: '' });
  }

  school.requests.length = 0;
  const outside = join(APP_HOME_PATH, 'outside');
  const folders = [
    { directory: outside },
    { directory: join(STATIC_PATH, 'a') },
    { tempDirectory: `${folder}/../../../..` },
  ];
  for (const wrong of [...folders, { filename: '../a' }]) {
    expect(await downloadFile({ ...config, ...wrong })).toMatchObject({ status: 1, data: '' });
  }
  expect([school.requests, existsSync(outside)]).toEqual([[], false]);
});

it('answers a request for JSON files once, whatever the folder', async () => {
  for (const name of ['a.json', 'b.txt', 'c.json.bak', '.json']) await writeFile(join(folder, name), name);
  const told = vi.fn();
  for (const path of [folder, join(folder, 'none'), APP_HOME_PATH]) await CommonDown.generalGetFile({ path }, told);
  const file = ['a.json', 'c.json.bak'].map((name) => ({ file: name, url: folder, fileKey: name }));
  expect(told.mock.calls.flat()).toMatchObject([
    { errNo: 0, errMsg: '', event: 'finish', file },
    { errNo: 0, file: [] },
    { errNo: 1, file: [] },
  ]);
});

describe('an installer that is interrupted', () => {
  const [body, newer] = [randomBytes(400_000), randomBytes(300_000)];
  const filename = 'app/Update1.exe';
  const cut = { body, cut: true, headers: { etag: '"1"' } };
  const restFrom = (first: number): Answer => ({
    status: 206,
    body: body.subarray(first),
    headers: { 'content-range': `bytes ${first}-${body.length - 1}/${body.length}` },
  });

  async function download(first: Answer, then: (asked: number) => Answer) {
    answer('/setup', ({ headers }) =>
      school.requests.length === 1 ? first : then(Number(/\d+/.exec(headers.range ?? '0'))),
    );
    const [onError, onProgress] = [vi.fn(), vi.fn()];
    const options = { directory: folder, filename, onError, onProgress };
    const outcome = await sessionDownload(school.url('www', '/setup'), options).catch((error: Error) => error);
    expect(onError.mock.calls).toEqual(
      school.requests.slice(outcome instanceof Error ? 0 : 1).map(() => ['interrupted']),
    );
    return { outcome, lastProgress: onProgress.mock.lastCall?.[0] as unknown };
  }

  it.each<[string, Answer, (asked: number) => Answer, Buffer, string?]>([
    ['goes on where it was', cut, restFrom, body, '"1"'],
    ['begins anew when the file has changed', cut, () => ({ body: newer }), newer, '"1"'],
    ['begins anew when nobody could tell a change', { body, cut: true }, () => ({ body }), body],
  ])('%s', async (...[, first, then, whole, version]) => {
    const { outcome, lastProgress } = await download(first, then);
    expect(outcome).toMatchObject({ path: folder, fileSize: whole.length });
    expect(lastProgress).toMatchObject({ percent: 100, totalBytes: whole.length });
    expect((await readFile(join(folder, filename))).equals(whole)).toBe(true);
    expect(school.requests.map(({ headers }) => headers['if-range'])).toEqual([undefined, version]);
  });

  it.each<[string, Answer, (asked: number) => Answer]>([
    ['gets another part than it lacks', cut, (asked) => restFrom(asked + 1)],
    ['never gets further', cut, () => ({ status: 503 })],
    ['is not to be had', { status: 404 }, () => ({ body })],
  ])('fails and leaves nothing when it %s', async (_, first, then) => {
    expect((await download(first, then)).outcome).toBeInstanceOf(Error);
    expect(await readdir(join(folder, 'app'))).toEqual([]);
  });
});
