import type { PageMessenger } from '../sharedIPC/messenger';
import { preDownloadChannel, type PreDownload, type PreDownloadReport, type Version } from '../sharedIPC/preDownload';
import { write } from './pageConsole';

type Callback = (report: PreDownloadReport) => void;

/** The part of the remote switches that is used here. */
interface GrayConfig {
  ZUZEVOZ_OPTIMIZE?: { preDownload?: number };
}

/** Fetches the course-ware of lessons ahead of class, if the school's switch allows it. */
export function createPreDownload(
  client: PageMessenger,
  localData: { get(name: string): unknown },
  version: Version,
): Record<PreDownload, (...args: unknown[]) => void> {
  return {
    startPreDownload(lectureConfig, callback) {
      const switches = localData.get('GRAY_CONFIG') as GrayConfig | undefined;
      if (!switches?.ZUZEVOZ_OPTIMIZE?.preDownload) return write('preDownload is not open');
      write('start preDownload', lectureConfig);
      const channel = preDownloadChannel(version, 'startPreDownload');
      client.send(channel, { lectureConfig, uuid: Date.now(), __cbEvent: channel });
      // A page gets only the first report of each start, whatever the number of lessons.
      const stop = client.on(channel, (report) => {
        stop();
        (callback as Callback | undefined)?.(report as PreDownloadReport);
      });
    },
    stopPreDownload(id) {
      client.send(preDownloadChannel(version, 'stopPreDownload'), id);
    },
  };
}
