/*
 * Starts and stops the fetching of lessons for pages of two versions. Each version has its own
 * pair of channels, but both lead to the same two methods, so a stop from either ends the work of
 * both. Progress goes back through streamTo, which falls silent once the page is gone.
 */
import { lecturePredownload } from '@/business/download/lecturePredownload';
import { IpcLog } from '@/logger';
import type { Sender } from '@/shell';
import { preDownloadChannel, preDownloadMessages, type Version, VERSION_Enum } from '../sharedIPC/preDownload';
import { onMessage } from './serve';
import { streamTo } from './streamTo';

/**
 * Catches only what is thrown while work runs. A promise that rejects later would slip past, so
 * work has to be synchronous.
 */
function logged(work: () => void): void {
  try {
    work();
  } catch (error) {
    IpcLog.error('catch', (error as Error).message);
  }
}

/** Both generations of pages use the same engine, which fetches lessons ahead of class. */
export const mainMethods = {
  startPreDownload(sender: Sender, { lectureConfig, __cbEvent }: { lectureConfig: unknown; __cbEvent: string }): void {
    IpcLog.info('start preDownload');
    // __cbEvent is the channel on which the page hears the reports.
    lecturePredownload.startPreDownload(lectureConfig, streamTo(sender, __cbEvent));
  },
  /** Stops all lessons, whichever one the page names. */
  stopPreDownload: (): void => lecturePredownload.stop(),
};

function listen(version: Version): void {
  const { startPreDownload, stopPreDownload } = preDownloadMessages;
  onMessage(preDownloadChannel(version, 'startPreDownload'), startPreDownload, (sender, message) =>
    logged(() => mainMethods.startPreDownload(sender, message)),
  );
  onMessage(preDownloadChannel(version, 'stopPreDownload'), stopPreDownload, () =>
    logged(() => mainMethods.stopPreDownload()),
  );
}

export const InjectToV1Main = (): void => listen(VERSION_Enum.V1);
export const InjectToV2Main = (): void => listen(VERSION_Enum.V2);
