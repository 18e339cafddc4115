import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished } from 'vitest';
import { writePreferences } from './preferences';

it('has the first window open in the middle, wherever the last one was, and keeps what else the browser has noted', async () => {
  const profile = await mkdtemp(join(tmpdir(), 'preferences-'));
  onTestFinished(() => rm(profile, { recursive: true }));
  const file = join(profile, 'Default/Preferences');
  const screen = { work_area_left: 0, work_area_top: 30, work_area_right: 1280, work_area_bottom: 800 };
  const last = { left: 5, top: 40, right: 1200, bottom: 700, maximized: true, ...screen };
  await mkdir(join(profile, 'Default'));
  await writeFile(file, JSON.stringify({ browser: { app_window_placement: { _crx_a: last }, other: 1 } }));
  writePreferences(profile, 'isolated-app://a', { firstWindow: { width: 960, height: 600 } });
  const { browser } = JSON.parse(await readFile(file, 'utf8')) as { browser: unknown };
  const middle = { left: 160, top: 115, right: 1128, bottom: 723, maximized: false, ...screen };
  expect(browser).toEqual({ app_window_placement: { _crx_a: middle }, other: 1 });
});
