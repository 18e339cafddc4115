// Downloads for which a page names the folder.
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { decompress } from '@/common/system/file';
import { inOwnFolders } from '@/common/system/file/pagePaths';
import { CommonDownloadLog } from '@/logger';
import { download } from './singleFile';

interface GeneralFile {
  /** The text of the file. */
  file: string;
  /** The folder of the file. */
  url: string;
  /** The name of the file. */
  fileKey: string;
}

export interface GeneralAnswer {
  errNo: number;
  errMsg: string;
  event: 'finish';
  file: GeneralFile[];
}

/** Hands pages the JSON files of a downloaded folder. */
export const CommonDown = {
  async generalList(folder: string): Promise<string[]> {
    const entries = await readdir(folder, { withFileTypes: true });
    return entries.filter((entry) => entry.isFile() && entry.name.indexOf('.json') > 0).map(({ name }) => name);
  },

  /** Calls back once. A missing folder counts as empty; a folder that is refused or cannot be read is an error. */
  async generalGetFile({ path }: { path: string }, callback: (answer: GeneralAnswer) => void): Promise<void> {
    const answer: GeneralAnswer = { errNo: 0, errMsg: '', event: 'finish', file: [] };
    try {
      const folder = inOwnFolders(path, { toRead: true });
      for (const fileKey of await this.generalList(folder)) {
        answer.file.push({ file: await readFile(join(folder, fileKey), 'utf8'), url: path, fileKey });
      }
    } catch (error) {
      const { code, message } = error as NodeJS.ErrnoException;
      CommonDownloadLog.error('generalGetFile', message);
      if (code !== 'ENOENT') Object.assign(answer, { errNo: 1, errMsg: message, file: [] });
    }
    callback(answer);
  },
};

export interface DownloadFileConfig {
  url: string;
  /** The folder for the archive. */
  tempDirectory: string;
  /** The archive's name without ".zip". */
  filename: string;
  /** The folder for the archive's content, which loses its top folder. */
  directory: string;
}

type Outcome = { status: 0; data: string } | { status: 1; errmsg: string; data: '' };

/** Fetches a zip archive for a page and unpacks it. Never fails: the outcome has the error. */
export async function downloadFile(config: DownloadFileConfig): Promise<Outcome> {
  try {
    const [directory, target] = [inOwnFolders(config.tempDirectory), inOwnFolders(config.directory)];
    const { path } = await download(config.url, { directory, filename: `${config.filename}.zip`, override: true });
    await decompress(path, target, { ignoreBase: true });
    return { status: 0, data: config.directory };
  } catch (error) {
    const errmsg = (error as Error).message;
    CommonDownloadLog.error('downloadFile', errmsg);
    return { status: 1, errmsg, data: '' };
  }
}
