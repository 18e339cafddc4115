import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { archiveLimits } from './jobs';
import { Outlet } from './outlet';

test('a folder that is removed in the middle is not made anew for the rest of the archive', () => {
  const folder = mkdtempSync(join(tmpdir(), 'outlet-'));
  const outlet = new Outlet(folder, 1, archiveLimits);
  outlet.addFile('slides/1/page', Buffer.from('1'));
  rmSync(folder, { recursive: true });
  expect(() => outlet.addFile('slides/2/page', Buffer.from('2'))).toThrow('ENOENT');
  expect(existsSync(folder)).toBe(false);
});
