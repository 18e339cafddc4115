// What the settings page asks of the client's files.
import { once } from 'lodash-es';
import { conf } from '../../shell/conf';

/** The kinds of folders, by their names in the client: the two that are kept, and two to choose quickly from. */
export type FolderKind = 'screenShot' | 'cacheVideo' | 'desktop' | 'documents';

interface Answer {
  code?: number;
  data: unknown;
}

/** Each one listens for as long as the page lives. */
const fileManager = once(() => new conf.KCefClient.FileManager());

type Operation = 'getDir' | 'setDir' | 'openDir' | 'checkDiskSpace' | 'writeFile' | 'deleteFile';

/** Nothing when the client could not do it. */
const ask = <Data>(name: Operation, options: object): Promise<Data | undefined> =>
  new Promise((done) => {
    fileManager()[name](options as never, (answer) => {
      const { code = 200, data } = answer as unknown as Answer;
      done(code === 200 ? (data as Data) : undefined);
    });
  });

const isOfWindows = (path: string): boolean => /^([a-z]:|\\\\|\/\/)/i.test(path);

/** As the page shows and stores paths. Elsewhere than on Windows a name may hold a backslash. */
const withSlashes = (path: string): string => (isOfWindows(path) ? path.replaceAll('\\', '/') : path);

/** As the client knows its drives. */
const withBackslashes = (path: string): string => (isOfWindows(path) ? path.replaceAll('/', '\\') : path);

const pathOf = (answer: { path?: string } | undefined): string => withSlashes(answer?.path ?? '');

/** "" when there is none. */
export const folderOf = async (type: FolderKind): Promise<string> => pathOf(await ask('getDir', { type }));

/** The pupil's choice; the same folder when the picker was cancelled. The kind keeps the answers of two pickers apart. */
export const pickFolder = async (type: FolderKind, path: string): Promise<string> =>
  pathOf(await ask('openDir', { type, path }));

export const keepFolder = async (type: FolderKind, path: string): Promise<boolean> =>
  (await ask('setDir', { type, path })) !== undefined;

export async function freeMegabytes(path: string): Promise<number> {
  const answer = await ask<{ freeSpace?: number }>('checkDiskSpace', { path: withBackslashes(path) });
  return answer?.freeSpace ?? 0;
}

/** Only a trial tells: rights and read-only disks look different on every system. */
export async function canWrite(folder: string): Promise<boolean> {
  const path = `${folder.replace(/\/$/, '')}/.trial-${Date.now()}`;
  const answer = await ask<{ result?: boolean }>('writeFile', { path, content: '' });
  if (answer?.result) await ask('deleteFile', { path });
  return answer?.result === true;
}
