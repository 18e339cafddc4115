import { sep } from 'node:path';
import { freeMegabytes } from '@/addons/natives/disk';
import { folderOf, getOfflineVideoPath } from '@/common/system/file-manager/folders';
import { removeOffLineLectureFiles, storedLesson } from '@/common/system/file-manager/lessons';
import { listedLessons } from '@/common/system/file-manager/reach';
import { FILE_DIR } from '@/enum/file';
import { PPAPILog } from '@/logger';
import type { PluginStart } from '@/shell';
import { errorJson } from '@/utils/errors';
import { isObject } from '@/utils/kinds';
import { lessonDownloads } from '../v1/homePageServices';
import { FileDownloads } from './fileDownloads';
import { LessonDownloads } from './lessonDownloads';
import { type Answer, DownloadKind, type DownloadStart, readRequest } from './requests';

type Parameters = Record<string, unknown>;
type Id = string | number;

/** Where the pupil's pictures go. Callers append the name of a file. */
function pictures(): string {
  const folder = String(folderOf(FILE_DIR.screenShot));
  return /[/\\]$/.test(folder) ? folder : folder + sep;
}

/** Returns the ids of the lessons that are not there any more, including those that never were. */
async function remove({ uid, fileList }: Parameters): Promise<unknown[]> {
  const ids = Array.isArray(fileList) ? fileList.filter(isObject).map(({ id }) => id as Id) : [];
  const downloads = await lessonDownloads();
  // A lesson that is still being downloaded would go on writing.
  for (const id of ids) if (storedLesson(uid, id)) downloads.handleNowPause(String(id));
  await removeOffLineLectureFiles(String(uid), ids);
  return ids.filter((id) => !storedLesson(uid, id));
}

/** Downloads, lessons and folders for one embed of a page. */
export const fileManager: PluginStart = (post, sender) => {
  const answer: Answer = (callback, parameters) => post(JSON.stringify({ callback, parameters }));
  const lessons = new LessonDownloads(answer);
  const files = new FileDownloads(answer);
  sender.onGone(() => {
    lessons.close();
    files.close();
  });

  /** Each returns its answers: an empty list where the page expects none. */
  const methods: Record<string, (parameters: Parameters) => object[] | Promise<object[]>> = {
    async startDownload(parameters) {
      const start = parameters as unknown as DownloadStart;
      await (Number(start.type) === DownloadKind.FILE ? files : lessons).start(start);
      return [];
    },
    async stopDownload({ id }) {
      // A page that downloads nothing sends no id.
      if (typeof id !== 'string' && typeof id !== 'number') return [];
      if (!files.stop(String(id))) await lessons.stop(String(id));
      return [{ id }];
    },
    removeItem: async (parameters) => (await remove(parameters)).map((id) => ({ id })),
    getTotalCache: async ({ uid }) => [{ fileList: await listedLessons(String(uid)) }],
    checkDiskSpace: () => [{ freeSpace: freeMegabytes(getOfflineVideoPath()) }],
    getImgDir: () => [{ getImgDir: pictures() }],
    // Pages save their pictures in the folder that either of these two requests has named last.
    getCacheDir: () => [{ getCacheDir: pictures() }],
    // The system's folder dialogs find their window by themselves.
    setHwnd: () => [],
  };

  return (data) => {
    const { method, parameters, callback } = readRequest(data);
    if (!Object.hasOwn(methods, method)) throw new Error(`no method ${method}`);
    Promise.resolve(parameters)
      .then(methods[method])
      .then((answers) => answers.forEach((one) => answer(callback, one)))
      .catch((error: unknown) => PPAPILog.error(method, errorJson(error)));
  };
};
