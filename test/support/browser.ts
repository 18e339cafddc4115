import { chmod, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { findBrowser } from '@/shell/browser/find';
import { testFolder } from './tracks';

/** Returns the path of a browser that starts with these switches besides those that it gets from the client. */
export async function browserWith(...switches: string[]): Promise<string> {
  const file = join(await testFolder(), 'browser');
  const { path } = findBrowser(process.env.CLIENT_BROWSER);
  await writeFile(file, `#!/bin/sh\nexec "${path}" "$@" ${switches.join(' ')}\n`);
  await chmod(file, 0o755);
  return file;
}

/** A browser that treats these ports of the machine as if they were on the internet, like a real school. */
export const browserOutside = (...ports: number[]): Promise<string> =>
  browserWith(`--ip-address-space-overrides=${ports.map((port) => `127.0.0.1:${port}=public`).join()}`);
