import { mkdtempSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { commandLine } from '@/config/commandLine';
import { Md5File } from './md5File';

const folder = mkdtempSync(join(commandLine.data!, 'md5-'));

it('digests a file', async () => {
  const origPath = join(folder, 'file');
  writeFileSync(origPath, 'abc');
  const md5 = '900150983cd24fb0d6963f7d28e17f72';
  expect(await Md5File.createMd5(origPath)).toEqual({ result: 1, md5, desc: '', origPath });
});

it('tells failures in the record', async () => {
  const missing = await Md5File.createMd5(join(folder, 'missing'));
  expect(missing).toMatchObject({ result: 0, md5: 'error' });
  expect(JSON.parse(missing.desc)).toMatchObject({ code: 'ENOENT' });
  expect(await Md5File.createMd5(folder)).toMatchObject({ result: 0, md5: 'error' });
});
