import { X509Certificate } from 'node:crypto';
import { existsSync } from 'node:fs';
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { range } from 'lodash-es';
import { beforeEach, expect, test, vi } from 'vitest';
import { runtimeConfig } from '@/config/runtimeConfig';
import { host } from '@/shell';
import { installer, publisher } from '@school/services/upgrade';
import { notOnMac } from '@test/support/systems';
import { checkAuthenticode } from './authenticode';
import { checkedInstaller, fetchedByClient as file, installFetchedByPage, noteInstaller } from './installer';

const signed = installer('signed');
const PROGRAM = installer('unsigned').length;

function changed(place: number, original = signed): Buffer {
  const bytes = Buffer.from(original);
  bytes[place] ^= 1;
  return bytes;
}

/** Returns an installer with extra bytes in the part that the header reserves for the signature. */
function stuffed(): Buffer {
  const bytes = Buffer.concat([signed, Buffer.from('do this!')]);
  bytes.writeUInt32LE(bytes.length - PROGRAM, 88 + 148);
  return bytes;
}

beforeEach(async () => {
  Object.assign(runtimeConfig, { installerPublishers: [publisher()] });
  await mkdir(dirname(file), { recursive: true });
});

// On a Mac, the system's own program checks installers.
notOnMac('the checked copy stays as it is when the file changes', async () => {
  await writeFile(file, signed);
  const checked = await checkedInstaller(file);
  await writeFile(file, installer('stranger'));
  expect(await readFile(checked)).toEqual(signed);
});

notOnMac.for([
  ['unsigned', installer('unsigned'), 'it is not signed'],
  ['signed by another under the same name', installer('stranger'), 'not signed by the publisher'],
  ['changed by one byte', changed(600), 'changed after it was signed'],
  ['signed twice and changed', changed(600, installer('twice')), 'changed after it was signed'],
  ['signed weakly only', installer('weak'), 'of a weak kind'],
  ['longer than it was', Buffer.concat([signed, Buffer.from('x')]), 'not its end'],
  ['stuffed behind its signature', stuffed(), 'damaged'],
  ['cut short', signed.subarray(0, -9), 'not its end'],
  ['an error page', Buffer.from('<html>'), 'no program'],
] as const)('an installer that is %s is refused and deleted', async ([, bytes, reason]) => {
  await writeFile(file, bytes);
  await expect(checkedInstaller(file)).rejects.toThrow(reason);
  expect(existsSync(file)).toBe(false);
});

notOnMac('an installer with a weak signature for old systems passes if it has a strong one, too', async () => {
  await writeFile(file, installer('twice'));
  expect(await readFile(await checkedInstaller(file))).toEqual(installer('twice'));
});

notOnMac('two requests at once start only one installer, and a page may ask again if none has started', async () => {
  const [install, quit] = [vi.fn().mockResolvedValueOnce(false).mockResolvedValue(true), vi.fn()];
  Object.assign(host, { system: { install }, app: { ...host.app, quit } });
  await writeFile(noteInstaller(file), signed);
  await installFetchedByPage();
  expect(quit).not.toHaveBeenCalled();
  await Promise.all([installFetchedByPage(), installFetchedByPage()]);
  expect([install.mock.calls.length, quit.mock.calls.length]).toEqual([2, 1]);
});

test('without a publisher nothing passes', async () => {
  Object.assign(runtimeConfig, { installerPublishers: undefined });
  await writeFile(file, signed);
  await expect(checkedInstaller(file)).rejects.toThrow('no publisher');
});

test('only a change of the header’s checksum goes unnoticed', async () => {
  const keys = [new X509Certificate(publisher()).publicKey];
  const passing: number[] = [];
  // These places are near the parts that the digest leaves out, at both ends of the program, and in the publisher's
  // statement, which begins 70 bytes into the signature.
  for (const place of [
    2,
    ...range(150, 158),
    ...range(230, 242),
    PROGRAM - 1,
    ...range(PROGRAM + 75, PROGRAM + 170, 7),
  ]) {
    await writeFile(file, changed(place));
    await checkAuthenticode(file, keys).then(
      () => passing.push(place),
      () => undefined,
    );
  }
  expect(passing).toEqual([152, 153, 154, 155]);
});
