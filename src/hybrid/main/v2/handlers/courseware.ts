// Course-ware, skins and other downloaded files, as pages of the second generation ask for them.
import { CommonDown, downloadFile, type DownloadFileConfig } from '@/business/download/common-down';
import { downloadManager } from '@/business/download/downloadManager';
import type { LectureConfig, Reporter, SplitLesson } from '@/business/download/lectureDownload';
import { downloadTheme, downloadThemeV2 } from '@/business/download/theme';
import { listDir } from '@/common/system/file/jsapi';
import type { Sender } from '@/shell';
import type { MessageNameV2 } from '../../../sharedIPC/v2/messages';
import { streamTo } from '../../streamTo';
import { standard } from '../reply';
import type { HandlersV2, ListenersV2, Room } from '../types';

export const coursewareHandlers = {
  ...standard({
    async PCDownloadFile(_room, { config }) {
      const { status, data } = await downloadFile(config as DownloadFileConfig);
      return { errNo: status, data };
    },
  }),
  EV2DownloadTheme: (_event, _room, { resourceList, courseIdOrLessonId }) =>
    void downloadTheme(resourceList, courseIdOrLessonId),
  EV2DownloadThemeV2: (_event, _room, { resourceList }) => void downloadThemeV2(resourceList),
  AssetsCheck: async (_event, _room, path) => [{ path, children: (await listDir(path)).map((entry) => entry.path) }],
} satisfies Partial<HandlersV2>;

/** Only one lesson is downloaded at a time. Any page may stop it, and it ends with the room at the latest. */
const startOrStop =
  <Data>(channel: MessageNameV2, start: (data: Data | undefined, report: Reporter) => void) =>
  (event: Sender, _room: Room, payload: unknown): void => {
    const { action, data } = (payload ?? {}) as { action?: string; data?: Data };
    if (action === 'stop') downloadManager.stopDownload();
    else start(data, streamTo(event, channel));
  };

export const coursewareListeners = {
  EV2Courseware2: startOrStop<LectureConfig>('EV2Courseware2', (...args) =>
    downloadManager.runLectureDownload(...args),
  ),
  EV2CoursewareAI: startOrStop<SplitLesson>('EV2CoursewareAI', (...args) => downloadManager.lectureDownload(...args)),
  EV2StartIdleDownload: (event, _room, config) =>
    downloadManager.runLectureIdleDownload(config as object, streamTo(event, 'EV2StartIdleDownload')),
  EV2GeneralGetFile: (event, _room, config) =>
    CommonDown.generalGetFile({ ...(config as { path: string }) }, (answer) =>
      event.reply('EV2GeneralGetFile', answer),
    ),
} satisfies Partial<ListenersV2>;
