import { write } from '../pageConsole';
import { type MediaRequests, memoryText, pathTable } from './mainProcess';

interface FolderEntry {
  modifyTime: number;
  path?: string;
}

/** The functions with which the AI package finds and fetches its models. */
export interface AiHooks {
  getBackupPath(): Promise<string | undefined>;
  getMd5Paths(): Promise<FolderEntry[]>;
  /** `data` is the folder of the unpacked archive. It is empty if nothing was fetched. */
  download(url: string, md5: string): Promise<{ data: unknown; status: 0 }>;
}

/** Takes the place of the native package. It runs no model, but a page with its own engine finds the models with it. */
export class AiPackage {
  actions?: AiHooks;

  initAction(actions: AiHooks): void {
    this.actions = actions;
  }
}

const listOf = (path?: string): FolderEntry[] => [{ modifyTime: Date.now(), path }];

/** Joins with the separator that the folder already uses. */
const below = (folder: string, ...names: string[]): string =>
  [folder, ...names].join(folder.startsWith('/') ? '/' : '\\');

function createHooks(requests: MediaRequests): AiHooks {
  async function backupAndMode(): Promise<{ backup?: string; mode?: string }> {
    try {
      const { APP_EXE_ROOT_PATH: backup } = await pathTable(requests);
      const lesson = window.ZI2Dodeve?.CommonData;
      if (lesson) return { backup, mode: lesson.getAIConfig().path };
    } catch (error) {
      write((error as Error).message);
    }
    return { backup: '', mode: 'lecture' };
  }

  return {
    async getBackupPath() {
      try {
        return (await pathTable(requests)).APP_EXE_ROOT_PATH;
      } catch (error) {
        write((error as Error).message);
        return '';
      }
    },

    async getMd5Paths() {
      const { backup, mode } = await backupAndMode();
      const path = await memoryText(requests, 'AIModelPath');
      // The package cannot open paths with characters of more than one byte.
      if (path && !/[\u0100-\uffff]/.test(path) && mode !== 'origin') return listOf(path.replaceAll('\\', '/'));
      write('AIModelPath  ', path, ' has chinese or undefined , use backup path', backup);
      return listOf(backup);
    },

    async download(url, md5) {
      const { APP_USER_LOCAL_LECTURE_PATH: lectures, APP_USER_LOCAL_DOWNLOAD_PATH: downloads } =
        await pathTable(requests);
      // The digest becomes the name of a folder.
      if (!/^[\da-f]{32}$/i.test(md5) || !lectures || !downloads) {
        write('AILib download refused', md5);
        return { data: '', status: 0 };
      }
      const filename = `5_${md5}`;
      const directory = below(lectures, 'AI', filename);
      const data = await requests.downloadFile({ url, directory, tempDirectory: below(downloads, '5'), filename });
      if (data && typeof data === 'string') await requests.executeMethod('decryptAI', data);
      return { data, status: 0 };
    },
  };
}

/** Returns an empty object on macOS, which has no such package. */
export function createAiLib(requests: MediaRequests, isMac: boolean): Partial<AiPackage> {
  if (isMac) return {};
  const library = new AiPackage();
  library.initAction(createHooks(requests));
  return library;
}
