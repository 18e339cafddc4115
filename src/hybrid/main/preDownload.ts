import { lecturePredownload } from '@/business/download/lecturePredownload';
import { IpcLog } from '@/logger';
import { preDownloadChannel, preDownloadMessages, type Version, VERSION_Enum } from '../sharedIPC/preDownload';
import { onMessage } from './mayCall';
import { streamTo } from './streamTo';

function logged(work: () => void): void {
  try {
    work();
  } catch (error) {
    IpcLog.error('catch', (error as Error).message);
  }
}

/** Both generations of pages use the same engine, which fetches lessons ahead of class. */
function listen(version: Version): void {
  const { startPreDownload, stopPreDownload } = preDownloadMessages;
  onMessage(preDownloadChannel(version, 'startPreDownload'), startPreDownload, (sender, message) =>
    logged(() => {
      IpcLog.info('start preDownload');
      const { lectureConfig, __cbEvent } = message;
      lecturePredownload.startPreDownload(lectureConfig, streamTo(sender, __cbEvent));
    }),
  );
  // This stops all lessons, whichever one the page names.
  onMessage(preDownloadChannel(version, 'stopPreDownload'), stopPreDownload, () =>
    logged(() => lecturePredownload.stop()),
  );
}

export const InjectToV1Main = (): void => listen(VERSION_Enum.V1);
export const InjectToV2Main = (): void => listen(VERSION_Enum.V2);
