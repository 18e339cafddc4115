import { decompress } from '@/common/system/file';
import { inOwnFolders } from '@/common/system/file/pagePaths';
import { CommonDownloadLog } from '@/logger';
import { download } from './singleFile';

export interface DownloadFileConfig {
  url: string;
  /** Where the archive goes. */
  tempDirectory: string;
  /** Without ".zip". */
  filename: string;
  /** Where its content goes, without the top folder. */
  directory: string;
}

type Outcome = { status: 0; data: string } | { status: 1; errmsg: string; data: '' };

/** Fetches a zip archive for a page and unpacks it. Never fails: the answer says so instead. */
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
