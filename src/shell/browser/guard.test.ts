import { spawn } from 'node:child_process';
import { text } from 'node:stream/consumers';
import { expect } from 'vitest';
import { notOnWindows } from '@test/support/systems';
import { guard } from './guard';

notOnWindows('the client reads the browser’s errors, and after its end nobody has to', async () => {
  const browser = spawn('sh', ['-c', 'read _; echo early >&2; read _; echo late >&2; echo alive']);
  const errors: string[] = [];
  browser.stderr.on('data', (chunk: Buffer) => errors.push(String(chunk)));
  let end = (): void => {};
  guard(browser.pid!, browser.stderr, new Promise<void>((done) => (end = done)));
  browser.stdin.write('\n');
  await expect.poll(() => errors).toEqual(['early\n']);
  browser.stderr.destroy();
  browser.stdin.end();
  expect(await text(browser.stdout)).toBe('alive\n');
  end();
});
