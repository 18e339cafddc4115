import { existsSync } from 'node:fs';
import { APP_DESKTOP_PATH, getAllPathConfig } from '@/config/paths';
import { FILE_METHOD } from '@/enum/file';
import { host } from '@/shell';
import { FileManagerLog } from '@/logger';
import { givenPath } from '../file/guard';
import { dir, exists, fileDelete, fileReader, fileWriter, listDir } from '../file/jsapi';
import { chooseFolder, folderOf } from './folders';
import { freeSpaceAt } from '@/addons/natives/disk';
import { removeOffLineLectureFiles } from './lessons';
import { listedLessons } from './reach';

/** What a page sends with its request. Each operation needs other members. */
export interface FileOptions {
  type?: string;
  path: string;
  create?: boolean;
  content: string | Uint8Array;
  config: object;
  uid: string | number;
  fileList: (string | number)[];
}

export interface FileReply {
  /** 200 or 500. Some operations have no code, because their data tells how it went. */
  code?: number;
  name: string;
  data: unknown;
}

type Operation = (options: FileOptions) => Promise<FileReply>;

/** Makes an operation whose reply has a code, and whose failure is logged. */
function coded(
  name: FILE_METHOD,
  work: (options: FileOptions) => unknown,
  failure: (options: FileOptions) => unknown = () => ({}),
): Operation {
  return async (options) => {
    try {
      return { code: 200, name, data: await work(options) };
    } catch (error) {
      FileManagerLog.error(`IpcFileManagerMain_${name}_{error: ${String(error)}}`);
      return { code: 500, name, data: failure(options) };
    }
  };
}

const plain =
  (name: FILE_METHOD, work: (options: FileOptions) => unknown): Operation =>
  async (options) => ({ name, data: await work(options) });

async function openDir({ path }: FileOptions): Promise<{ path: string }> {
  const start = path && existsSync(path) ? path : APP_DESKTOP_PATH;
  return { path: (await host.dialogs.pickFolder({ title: '请选择一个文件夹', start })) ?? path };
}

export const operations: Record<FILE_METHOD, Operation> = {
  setDir: coded(FILE_METHOD.setDir, ({ type = '', path, create = false }) => {
    chooseFolder(type, path, create);
    return {};
  }),
  getDir: coded(FILE_METHOD.getDir, ({ type = '' }) => ({ path: folderOf(type) })),
  openDir: coded(FILE_METHOD.openDir, openDir, ({ path }) => ({ path })),
  checkDiskSpace: coded(
    FILE_METHOD.checkDiskSpace,
    ({ path }) => ({ freeSpace: freeSpaceAt(givenPath(path)) }),
    () => ({ freeSpace: 0 }),
  ),
  getLectureTotalCache: coded(FILE_METHOD.getLectureTotalCache, async ({ uid }) => ({
    fileList: await listedLessons(String(uid)),
  })),
  removeLecture: coded(FILE_METHOD.removeLecture, ({ uid, fileList }) =>
    removeOffLineLectureFiles(String(uid), fileList),
  ),
  getPcPathConfig: plain(FILE_METHOD.getPcPathConfig, getAllPathConfig),
  createDir: plain(FILE_METHOD.createDir, ({ path, config }) => dir(path, config)),
  readFile: plain(FILE_METHOD.readFile, ({ path, config }) => fileReader(path, config)),
  writeFile: plain(FILE_METHOD.writeFile, ({ path, content, config }) => fileWriter(path, content, config)),
  // `fileDelete` throws a record for the page.
  deleteFile: plain(FILE_METHOD.deleteFile, ({ path }) => fileDelete(path).catch((failure: unknown) => failure)),
  exists: plain(FILE_METHOD.exists, ({ path, config }) => exists(path, config)),
  listDir: plain(FILE_METHOD.listDir, ({ path, config }) => listDir(path, config)),
};
