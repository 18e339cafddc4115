// The file operations of the client that the settings page needs.
import { once } from 'lodash-es';
import { conf } from '../../shell/conf';

/** The client's names for folders. The first two are the settings, the other two are suggestions. */
export type FolderKind = 'screenShot' | 'cacheVideo' | 'desktop' | 'documents';

interface Answer {
  code?: number;
  data: unknown;
}

/** There is only one, since each instance listens to the client until the page ends. */
const fileManager = once(() => new conf.KCefClient.FileManager());

type Operation = 'getDir' | 'setDir' | 'openDir' | 'checkDiskSpace' | 'writeFile' | 'deleteFile';

/** Returns undefined if the client could not do it. */
const ask = <Data>(name: Operation, options: object): Promise<Data | undefined> =>
  new Promise((done) => {
    fileManager()[name](options as never, (answer) => {
      const { code = 200, data } = answer as unknown as Answer;
      done(code === 200 ? (data as Data) : undefined);
    });
  });

const isOfWindows = (path: string): boolean => /^([a-z]:|\\\\|\/\/)/i.test(path);

/** Returns the path as the page shows and stores it. On other systems than Windows, names may contain a backslash. */
const withSlashes = (path: string): string => (isOfWindows(path) ? path.replaceAll('\\', '/') : path);

/** Returns the path in the form in which the client recognises drives. */
const withBackslashes = (path: string): string => (isOfWindows(path) ? path.replaceAll('/', '\\') : path);

const pathOf = (answer: { path?: string } | undefined): string => withSlashes(answer?.path ?? '');

/** Returns "" if there is no such folder. */
export const folderOf = async (type: FolderKind): Promise<string> => pathOf(await ask('getDir', { type }));

/**
 * Returns the pupil's choice, or the same folder if the picker was cancelled. The client tells two pickers apart by
 * `type`.
 */
export const pickFolder = async (type: FolderKind, path: string): Promise<string> =>
  pathOf(await ask('openDir', { type, path }));

export const keepFolder = async (type: FolderKind, path: string): Promise<boolean> =>
  (await ask('setDir', { type, path })) !== undefined;

export async function freeMegabytes(path: string): Promise<number> {
  const answer = await ask<{ freeSpace?: number }>('checkDiskSpace', { path: withBackslashes(path) });
  return answer?.freeSpace ?? 0;
}

/** Tries to write a file, since access rights and read-only disks look different on every system. */
export async function canWrite(folder: string): Promise<boolean> {
  const path = `${folder.replace(/\/$/, '')}/.trial-${Date.now()}`;
  const answer = await ask<{ result?: boolean }>('writeFile', { path, content: '' });
  if (answer?.result) await ask('deleteFile', { path });
  return answer?.result === true;
}
