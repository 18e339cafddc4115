import { mkdir } from 'node:fs/promises';
import { getThemeFileById } from '@/business/download/themeLookup';
import { uploadFileToServer } from '@/common/network/session/uploadFileToServer';
import { subFolders } from '@/common/system/file/fs2';
import { pagePath } from '@/common/system/file/pagePaths';
import { removable } from '@/common/system/file/entries';
import { notesFolder } from '@/common/system/file-manager/folders';
import { SaveImg } from '@/common/application/pageTools/screenshot';
import { APP_USER_LOCAL_TEMP_PATH, getAllPathConfig } from '@/config/paths';
import { IpcLog } from '@/logger';
import { removeFile } from '@/shell/system/disk';
import { errorJson } from '@/utils/errors';
import { like } from '../../../sharedIPC/v2/request';
import { startForPage } from '../../machine';
import { uploadPicture } from '../../uploadPicture';
import { standard, success } from '../reply';
import type { HandlersV2 } from '../types';

interface ThemeFile {
  name: string;
  type: number | string;
  primaryKey?: number | string;
}

/** Files of skins by room, type and name, until the process ends. */
const feedbackData = new Map<string, unknown>();

/** The page gets the same answer whatever becomes of its program. */
const started = (work: Promise<unknown>): Promise<true> => work.then(() => true);

/** Folders, files, uploads, and programs that pages start. */
export const fileHandlers = {
  ...standard({
    async EV2GetAppDataTempDirectory() {
      await mkdir(APP_USER_LOCAL_TEMP_PATH, { recursive: true });
      return { data: { path: APP_USER_LOCAL_TEMP_PATH } };
    },
    GetPCPathConfig: () => ({ data: getAllPathConfig() }),
    GetChildrenPath: async (_room, { parentPath, desc = true }) => ({
      data: await subFolders(pagePath(parentPath), desc),
    }),
    EV2GetScreenShotPath: () => ({ data: notesFolder() }),
    EV2SaveImg: async (_room, picture) => ({ data: await SaveImg(picture) }),
  }),

  // If one of these fails, the page's call fails.
  EV2DeletePic(_event, _room, request) {
    removeFile(removable(pagePath(request.path))).catch((error: unknown) =>
      IpcLog.error('EV2DeletePic', errorJson(error)),
    );
    return success('EV2DeletePic', request);
  },
  async EV2UploadFile(_event, _room, request) {
    const { filePath = '', fileType = '' } = request;
    return { ...success('EV2UploadFile', request), data: await uploadFileToServer(pagePath(filePath), fileType) };
  },
  async EV2StartUpload(_event, _room, request) {
    IpcLog.info('EV2StartUpload', request.path);
    return { ...success('EV2StartUpload', request), data: await uploadPicture(pagePath(request.path)) };
  },
  async EV2GetFeedbackData(_event, _room, request) {
    IpcLog.info('EV2GetFeedbackData', request);
    if (!like<ThemeFile>(request)) throw new Error('wrong arguments');
    const { name, type, primaryKey = '' } = request;
    const key = [primaryKey, type, name].join('/');
    const file = feedbackData.get(key) ?? (await getThemeFileById(name, Number(type), primaryKey));
    if (file) feedbackData.set(key, file);
    return file;
  },
  EV2Explorer: (sender, _room, { url }) => startForPage(sender, 'open', url),

  PCTrySpawn: (sender, _room, command) => started(startForPage(sender, 'spawn', command)),
  PCTryExec: (sender, _room, line) => started(startForPage(sender, 'exec', line)),
  PCTryExecFile: (sender, _room, file) => started(startForPage(sender, 'execFile', file)),
} satisfies Partial<HandlersV2>;
