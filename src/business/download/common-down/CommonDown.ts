import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { inOwnFolders } from '@/common/system/file/pagePaths';
import { CommonDownloadLog } from '@/logger';

interface GeneralFile {
  /** Its text. */
  file: string;
  /** Its folder. */
  url: string;
  /** Its name. */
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

  /** Calls back once. A missing folder has no files; one that is refused or unreadable is an error besides. */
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
