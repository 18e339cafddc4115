import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { lockProfile } from '@test/support/lockedProfile';
import { launch } from './launch';
import { ANSWERS_WITHIN_MS } from './patience';
import { Pipe } from './pipe';

let folder: string;
beforeEach(() => void (folder = mkdtempSync(join(tmpdir(), 'launch-'))));
afterEach(() => rmSync(folder, { recursive: true, maxRetries: 3 }));

/** Starts a browser that does `first` at its first start, and `then` at later ones. */
function start(first: string, then = first) {
  const path = join(folder, 'browser');
  const starts = join(folder, 'starts');
  writeFileSync(path, `#!/bin/bash\necho >> ${starts}\n[ $(wc -l < ${starts}) = 1 ] && { ${first}\n}\n${then}\n`, {
    mode: 0o755,
  });
  const pipe = new Pipe();
  const version = pipe.send('Browser.getVersion').then(
    ({ product }) => product,
    (error: Error) => error.message,
  );
  const browser = launch(pipe, {
    browser: { path, name: 'Chromium', version: '156.0.8078.73', isSnap: false },
    profile: join(folder, 'profile'),
    shellPort: 1,
    userAgent: '',
    displayServer: 'x11',
    settings: { name: 'test', headless: true },
    env: {},
  });
  return { browser, version, starts: () => readFileSync(starts, 'utf8').length };
}

const REPLIES = String.raw`read -r -d '' command <&3
printf '{"id":1,"result":{"product":"%s"}}\0' "$(grep -o getVersion <<< "$command")" >&4
exit 5`;
const gone = 'Browser.getVersion: the browser is gone';

test.each([
  ['only exchanges its files at the first start', 'exit 0', REPLIES, 'getVersion', 2, 5],
  ['never runs', 'exit 7', undefined, gone, 2, 7],
  ['is forbidden', 'echo DevTools remote debugging is disallowed >&2; exit 0', undefined, gone, 1, 0],
  ['crashes later', REPLIES, undefined, 'getVersion', 1, 5],
])('a browser that %s', async (_, first, then, answer, starts, code) => {
  const started = start(first, then);
  expect(await started.version).toBe(answer);
  expect(await started.browser.ended).toBe(code);
  expect(started.starts()).toBe(starts);
  expect(started.browser.isRefusing()).toBe(first.includes('disallowed'));
});

test('a browser that finds the profile in use is not started again', async () => {
  mkdirSync(join(folder, 'profile'));
  lockProfile(join(folder, 'profile'));
  const started = start('exit 21');
  expect(await started.browser.ended).toBe(21);
  expect(started.starts()).toBe(1);
});

test('a browser that says nothing gets two minutes, and is not started again', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const started = start('exec sleep 600');
  await vi.advanceTimersByTimeAsync(ANSWERS_WITHIN_MS - 1);
  expect(started.browser.isSilent()).toBe(false);
  await vi.advanceTimersByTimeAsync(1);
  expect(started.browser.isSilent()).toBe(true);
  expect(await started.browser.ended).toBeNull();
  vi.useRealTimers();
  expect(started.starts()).toBe(1);
});
