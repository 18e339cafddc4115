// What pages ask about downloaded files and lessons.
import { CommonDown, downloadFile, type DownloadFileConfig } from '@/business/download/common-down';
import { createTempM3U8File } from '@/business/download/offline-courseware';
import { savePlayProgress } from '@/common/system/file-manager/lessons';
import { IPCManagerLog } from '@/logger';
import { errorJson } from '@/utils/errors';
import { standard } from './reply';
import type { ListenersV2 } from './types';

export const downloadFileHandlers = standard({
  async PCDownloadFile(_room, { config }) {
    const { status, data } = await downloadFile(config as DownloadFileConfig);
    // The download's own status replaces the standard errNo of 0, so an unsuccessful download can
    // be reported without a throw.
    return { errNo: status, data };
  },
});

export const generalFileListeners = {
  // The answer travels as a message to the asking page, once for each time the callback is called.
  // The copy keeps changes to top-level fields away from the payload.
  EV2GeneralGetFile: (event, _room, config) =>
    CommonDown.generalGetFile({ ...(config as { path: string }) }, (answer) =>
      event.reply('EV2GeneralGetFile', answer),
    ),
} satisfies Partial<ListenersV2>;

export const getDecodeM3U8Path = (options: unknown): Promise<string> =>
  createTempM3U8File((options as { path: string }).path);

/**
 * The options must be an object, as they are taken apart before the try. An error while saving is
 * only logged, and the page gets null either way.
 */
export function saveOfflinePlayProgress(options: unknown): null {
  const { uid, id, playProgress } = options as { uid: unknown; id: unknown; playProgress: number };
  try {
    savePlayProgress(uid, id, playProgress);
  } catch (error) {
    IPCManagerLog.error('saveOfflinePlayProgress error', errorJson(error));
  }
  return null;
}
