import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { APP_USER_LOCAL_TEMP_PATH } from '@/config/paths';
import type { CaptureOptions, HostWindow } from '@/shell';
import { getScreenShot, SaveImg, type ScreenshotOptions } from './screenshot';

const folder = mkdtempSync(join(tmpdir(), 'li.ming-'));
afterAll(() => rmSync(folder, { recursive: true }));

/** Each picture of this page holds the options with which it was captured. */
const page = { capture: async (options: CaptureOptions) => Buffer.from(JSON.stringify(options)) };
const shoot = (opts?: ScreenshotOptions) => getScreenShot({ page } as unknown as HostWindow, opts);

test.each<[string, ScreenshotOptions, string]>([
  ['a name and the type decide about the file', { saveTo: `${folder}/`, fileName: 'a', fileType: 'png' }, 'a.png'],
  ['without a separator the last name is not a folder', { saveTo: join(folder, 'x'), fileName: 'a' }, 'a.jpeg'],
  [
    'new folders lose their punctuation',
    { saveTo: `${folder}\\my.folder\\（1）\\`, fileName: 'a' },
    'myfolder/1/a.jpeg',
  ],
  ['those that are there keep it', { saveTo: `${folder}/my-notes/`, fileName: 'a' }, 'my-notes/a.jpeg'],
])('%s', async (_, opts, path) => {
  mkdirSync(join(folder, 'my-notes'), { recursive: true });
  const { filePath, bufferData } = await shoot(opts);
  expect(filePath).toBe(`${folder}/${path}`);
  expect(readFileSync(filePath)).toEqual(bufferData);
});

test('pictures are JPEG of a fixed quality, or PNG', async () => {
  const { filePath, bufferData } = await shoot({ rect: { x: 1.4, y: 1.6, width: 10, height: 9.5 } });
  expect(dirname(filePath)).toBe(join(APP_USER_LOCAL_TEMP_PATH, '.'));
  expect(JSON.parse(bufferData.toString())).toEqual({
    rect: { x: 1, y: 2, width: 10, height: 10 },
    type: 'jpeg',
    quality: 90,
  });
  const other = await shoot({ saveTo: `${folder}/`, fileType: 'jpg' });
  expect([other.filePath.endsWith('.jpg'), other.bufferData.toString()]).toEqual([true, '{"type":"png"}']);
});

test('a page saves an image under a name, not elsewhere', async () => {
  const data = Buffer.from('picture').toString('base64');
  const saved = await SaveImg({ data: `data:image/png;base64,${data}`, saveTo: join(folder, 'new'), fileName: 'a' });
  expect(saved).toEqual({ filePath: join(folder, 'new/a.jpeg'), base64: `data:image/png;base64,${data}` });
  expect(readFileSync((await SaveImg({ data, saveTo: folder })).filePath, 'utf8')).toBe('picture');
  const drawing = await SaveImg({ data: `data:image/svg+xml;base64,${data}`, saveTo: folder });
  expect(readFileSync(drawing.filePath, 'utf8')).toBe('picture');
  for (const none of [undefined, 'data:image/png;base64,'])
    await expect(SaveImg({ data: none, saveTo: folder }), none).rejects.toThrow('No picture');
  await expect(SaveImg({ data, saveTo: join(folder, 'new'), fileName: '../evil' })).rejects.toThrow('../evil');
  expect(existsSync(join(folder, 'evil.jpeg'))).toBe(false);
});
