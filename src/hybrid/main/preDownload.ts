import { IpcLog } from '@/logger';
import { notThereYet } from '@/logger/notThereYet';
import {
  preDownloadChannel,
  preDownloadMessages,
  VERSION_Enum,
  type PreDownloadReport,
} from '../sharedIPC/preDownload';
import { onMessage } from './mayCall';

/** The one engine that fetches lessons ahead of class, for all pages. It is still to come. */
const lecturePredownload = {
  /** Takes the place of what it was fetching, and reports each lesson that ends. */
  startPreDownload: (_lessons: unknown, _report: (report: PreDownloadReport) => void): void =>
    void notThereYet('startPreDownload'),
  stop: (): void => void notThereYet('stopPreDownload'),
};

/** For pages of the first generation. */
export function InjectToV1Main(): void {
  const { startPreDownload, stopPreDownload } = preDownloadMessages;
  const logged = (work: () => void): void => {
    try {
      work();
    } catch (error) {
      IpcLog.error('catch', (error as Error).message);
    }
  };
  onMessage(preDownloadChannel(VERSION_Enum.V1, 'startPreDownload'), startPreDownload, (sender, message) =>
    logged(() => {
      IpcLog.info('start preDownload');
      const { lectureConfig, __cbEvent } = message;
      lecturePredownload.startPreDownload(lectureConfig, (report) => sender.reply(__cbEvent, report));
    }),
  );
  // Whatever lesson is named: they all stop.
  onMessage(preDownloadChannel(VERSION_Enum.V1, 'stopPreDownload'), stopPreDownload, () =>
    logged(() => lecturePredownload.stop()),
  );
}
