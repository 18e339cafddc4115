// The home window of a running client, its folders, and calls from its pages.
import { readdirSync, readFileSync } from 'node:fs';
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, afterEach, beforeEach } from 'vitest';
import type { School } from '@school/server';
import type { Client } from './client';
import type { WindowInfo } from './control';
import { startTrialSchool } from './trial/school';
import { isWindows } from './windows/client';

/** The longest that a start may take. Usually it takes a second or two, but the machine may be busy. */
export const patience = 60_000;

/**
 * A demo school for all tests of a file. Its list of requests is emptied before each test. Its home page is the trial
 * page, or the home application if `start` is `startSchool`.
 */
export async function schoolOfFile(start = startTrialSchool): Promise<School> {
  const school = await start();
  const answer = school.answer.bind(school);
  const undos: (() => void)[] = [];
  school.answer = (...given) => {
    const undo = answer(...given);
    undos.push(undo);
    return undo;
  };
  beforeEach(() => {
    school.requests.length = undos.length = 0;
  });
  // What a failed test has told the school to answer must disturb neither its second try nor the next test.
  afterEach(({ task }) => {
    if (task.result?.state === 'fail') for (const undo of undos) undo();
  });
  afterAll(() => school.close());
  return school;
}

type Data = Pick<Client, 'dataDir'>;

/** The folder with everything that the client keeps for the pupil. */
export const ownFolder = ({ dataDir }: Data): string => join(dataDir, 'appData/korvani');
/** The folder for what stays on this machine. Only on Windows it is another one. */
export const machineFolder = ({ dataDir }: Data): string =>
  isWindows ? join(dataDir, 'appData/Local/korvani') : ownFolder({ dataDir });
export const localFolder = (client: Data): string => join(machineFolder(client), 'DivoDadeviv');

/** The browser's own files and folders come and go. */
const unlessGone =
  <Left>(left: Left) =>
  (error: NodeJS.ErrnoException): Left => {
    if (error.code !== 'ENOENT') throw error;
    return left;
  };

/** The text of all files in the client's folder whose paths match. */
export async function written({ dataDir }: Data, path: RegExp): Promise<string> {
  const entries = await readdir(dataDir, { withFileTypes: true }).catch(unlessGone([]));
  const texts = entries.map(async (entry) => {
    const file = join(dataDir, entry.name);
    if (entry.isDirectory()) return written({ dataDir: file }, path);
    return entry.isFile() && path.test(file) ? readFile(file, 'utf8').catch(unlessGone('')) : '';
  });
  return (await Promise.all(texts)).join('');
}

/** Everything that the client has written to its log files so far. */
export function logsOf(client: Data): string {
  const entries = readdirSync(join(localFolder(client), 'log'), { recursive: true, withFileTypes: true });
  const files = entries.filter((entry) => entry.isFile());
  return files.map(({ parentPath, name }) => readFileSync(join(parentPath, name), 'utf8')).join('');
}

/** Waits until the home window shows a page whose address contains `part`. */
export const homeWindow = (client: Client, part = '/home'): Promise<WindowInfo> =>
  client.waitFor(
    async () => (await client.windows()).find(({ url, visible, title }) => visible && title && url.includes(part)),
    patience,
  );

/** Opens another window, with the first page API. The client answers pages only once it has made its home window. */
export async function openWindow(client: Client, url: string): Promise<WindowInfo> {
  await homeWindow(client);
  return client.do('open', { url }, patience);
}

/** Calls the client from a page, and returns the payload of the reply. */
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
