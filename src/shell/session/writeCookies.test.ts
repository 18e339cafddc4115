import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import type { Pipe } from '../browser/pipe';
import { writeCookies } from './writeCookies';

test('waits until a slow disk has the cookies, wherever this browser keeps them', async () => {
  const root = await mkdtemp(join(tmpdir(), 'cookies-'));
  onTestFinished(() => rm(root, { recursive: true }));
  const isWrittenAfter = async (profile: string, name: string): Promise<boolean> => {
    const file = join(root, profile, 'Default', name);
    await mkdir(dirname(file), { recursive: true });
    let isWritten = false;
    const write = async (): Promise<void> => {
      await writeFile(`${file}-journal`, 'former cookies');
      // Longer than the browser may take to begin.
      await pause(2500);
      await writeFile(file, 'new cookies');
      isWritten = true;
      await rm(`${file}-journal`);
    };
    const pipe = { send: () => Promise.resolve(void write()) } as unknown as Pipe;
    await writeCookies(pipe, 'session', join(root, profile));
    return isWritten;
  };
  const places = ['Cookies', 'Network/Cookies'];
  expect(await Promise.all(places.map((name, index) => isWrittenAfter(`profile-${index}`, name)))).toEqual([
    true,
    true,
  ]);
});
