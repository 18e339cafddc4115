import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { expect, onTestFinished, vi } from 'vitest';
import { onLinux } from '@test/support/systems';
import { watchSoundService } from './soundService';

onLinux('tells when the sound service is back, and not that it is there or has gone', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'sound-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const calls = join(folder, 'calls');
  // The service is there as long as this file is.
  const service = join(folder, 'service');
  const program = `#!/bin/sh
    echo "$1" >> "${calls}"
    while [ "$1" = subscribe ] && [ -e "${service}" ]; do sleep 0.05; done
    [ -e "${service}" ]`;
  writeFileSync(join(folder, 'pactl'), program, { mode: 0o755 });
  vi.stubEnv('PATH', `${folder}${delimiter}${process.env.PATH}`);
  onTestFinished(() => void vi.unstubAllEnvs());
  const isCalled = (all: RegExp): Promise<void> =>
    expect.poll(() => readFileSync(calls, 'utf8').replaceAll('\n', ' ')).toMatch(all);

  const returned = vi.fn();
  writeFileSync(service, '');
  watchSoundService(returned, false);
  await isCalled(/^info subscribe $/);
  rmSync(service);
  await isCalled(/^info subscribe (info )+$/);
  expect(returned).not.toHaveBeenCalled();
  writeFileSync(service, '');
  await isCalled(/^info subscribe (info )+subscribe $/);
  expect(returned).toHaveBeenCalledOnce();
});
