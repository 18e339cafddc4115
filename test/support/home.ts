// The home window of a started client, and what its page asks.
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeEach } from 'vitest';
import type { School } from '@school/server';
import type { Client } from './client';
import type { WindowInfo } from './control';
import { startTrialSchool } from './trial/school';
import { isWindows } from './windows/client';

/** A start is a matter of a second or two, unless the machine has a lot to do. */
export const patience = 60_000;

/**
 * A demo school for all tests of a file. Each of them sees its own requests only. Its home page is the trial page;
 * started by `startSchool`, it is the home application.
 */
export async function schoolOfFile(start = startTrialSchool): Promise<School> {
  const school = await start();
  beforeEach(() => {
    school.requests.length = 0;
  });
  afterAll(() => school.close());
  return school;
}

type Data = Pick<Client, 'dataDir'>;

/** Below it lies what the client keeps for the pupil. */
export const ownFolder = ({ dataDir }: Data): string => join(dataDir, 'appData/korvani');
/** What stays on this machine, which Windows keeps apart. */
export const machineFolder = ({ dataDir }: Data): string =>
  isWindows ? join(dataDir, 'appData/Local/korvani') : ownFolder({ dataDir });
export const localFolder = (client: Data): string => join(machineFolder(client), 'DivoDadeviv');

/** All that its log files hold by now. */
export function logsOf(client: Data): string {
  const entries = readdirSync(join(localFolder(client), 'log'), { recursive: true, withFileTypes: true });
  const files = entries.filter((entry) => entry.isFile());
  return files.map(({ parentPath, name }) => readFileSync(join(parentPath, name), 'utf8')).join('');
}

/** The home window, in sight, with a page whose address has this part. */
export const homeWindow = (client: Client, part = '/home'): Promise<WindowInfo> =>
  client.waitFor(
    async () => (await client.windows()).find(({ url, visible, title }) => visible && title && url.includes(part)),
    patience,
  );

/** A further window of the first generation. The client hears pages from the moment it makes its home window. */
export async function openWindow(client: Client, url: string): Promise<WindowInfo> {
  await homeWindow(client);
  return client.do('open', { url }, patience);
}

/** Calls the client from a page, and gives the payload of the reply. */
export async function ask(client: Client, page: number, reply: string, ...call: unknown[]): Promise<unknown> {
  const answer = `new Promise((done) => {
    const hear = (payload) => {
      KCefClient.removeEventListener('${reply}', hear);
      done(payload);
    };
    KCefClient.addEventListener('${reply}', hear);
    KCefClient.invokeMethod(...${JSON.stringify(call)});
  })`;
  return client.run(page, answer);
}
