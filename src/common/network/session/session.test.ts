import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, it, onTestFinished } from 'vitest';
import { memoryData } from '@/data/memoryData';
import { MemoryKey } from '@/enum/storeKeys';
import { startSchool } from '@school/server';
import { formParts } from '@school/services/form';
import { cookieStore, enrol } from '@test/support/units';
import { statlog } from '../statlog';
import { getCookies, sessionCookies } from './sessionCookies';
import { uploadFileToServer } from './uploadFileToServer';

const school = await enrol(await startSchool());
const browser = cookieStore();
const url = school.url('www');
const path = '/icourse/openoraltest/uploadfile';

beforeEach(async () => {
  school.requests.length = 0;
  memoryData.set(MemoryKey.cookie, 'RAVOZO=memory');
  // Has to be cleared before the cookies are set: `set` reports a failure only by returning false,
  // which the loop ignores, and the test would start with an empty store.
  browser.failure = undefined;
  browser.cookies = [];
  for (const name of ['a', 'b']) await sessionCookies.set({ url, name, value: '1' });
});

it("hands on the browser's cookies and says when it cannot", async () => {
  expect(await getCookies()).toBe('a=1; b=1');
  expect(await sessionCookies.get(url, { name: 'b' })).toMatchObject([{ name: 'b', value: '1' }]);
  expect(await sessionCookies.remove(url, 'a')).toBe(true);
  expect(await getCookies(url)).toBe('b=1');
  expect(await sessionCookies.set({ url, name: 'c', value: '1', domain: 'other.test' })).toBe(false);

  browser.failure = new Error('no browser');
  // The very error of the browser comes back as a result, neither thrown nor wrapped.
  expect(await sessionCookies.get(url)).toBe(browser.failure);
  expect(await getCookies()).toBe('RAVOZO=memory');
  expect(await sessionCookies.remove(url, 'b')).toBe(false);
});

it('uploads a file with the login', async () => {
  const file = join(mkdtempSync(join(tmpdir(), 'upload-')), '录音.mp3');
  writeFileSync(file, 'x'.repeat(200_000));
  expect(JSON.parse(await uploadFileToServer(file, 'audio'))).toMatchObject({ errNo: 0, data: { size: 200_000 } });
  const [request] = school.requests;
  expect(request).toMatchObject({ host: 'www.korvani.test', path, headers: { cookie: 'a=1; b=1' } });
  // Shows the file name where a part has one and its text otherwise. The field called filename
  // carries the fixed word "file", while the real name, Chinese letters included, travels with the
  // last part.
  expect(formParts(request).map(({ name, filename, content }) => [name, filename ?? content.toString()])).toEqual([
    ['fileType', 'audio'],
    ['fileToken', 'e41f0c9a7d35b28e6f19a04c3b7d52e8'],
    ['filename', 'file'],
    ['file', '录音.mp3'],
  ]);
  onTestFinished(school.answer(path, { drop: true }));
  await expect(uploadFileToServer(file, 'audio')).rejects.toThrow('The server aborted');
  // The school still drops requests here, yet the error is that of the missing file, because the
  // file is opened before anything is sent.
  await expect(uploadFileToServer(`${file}.gone`, 'audio')).rejects.toThrow('ENOENT');
});

it('uploads an empty file and one that still grows, and no folder', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'upload-'));
  const file = join(folder, 'recording');
  const sizeAtSchool = async (): Promise<number> =>
    (JSON.parse(await uploadFileToServer(file, 'audio')) as { data: { size: number } }).data.size;
  writeFileSync(file, '');
  expect(await sizeAtSchool()).toBe(0);
  writeFileSync(file, 'x'.repeat(2_000_000));
  const recorder = setInterval(() => writeFileSync(file, 'x'.repeat(1000), { flag: 'a' }));
  onTestFinished(() => clearInterval(recorder));
  // Only the size at the start is certain. How much of what the recorder adds meanwhile gets sent
  // is left open.
  expect(await sizeAtSchool()).toBeGreaterThanOrEqual(2_000_000);
  await expect(uploadFileToServer(folder, 'audio')).rejects.toThrow('Not a file');
});

it('sends statistics over http, and nobody hears when that fails', async () => {
  await statlog({ name: 'OV_E50_25_1', paid: 42 });
  expect(school.requests[0].url).toBe(
    'http://stat.korvani.test/statlogtj/orvo?_appid=orvo&av=804000&c=winapp&flowPond=&fr=windows&mc=windows&op=wired&plat=orvoEXE',
  );
  expect(school.requests[0].body.toString()).toBe('name=OV_E50_25_1&paid=42');
  onTestFinished(school.answer('/statlogtj/orvo', { drop: true }));
  await statlog({ name: 'x' });
  // Two requests in all: the failed one did reach the school, and it was not repeated.
  expect(school.requests).toHaveLength(2);
});
