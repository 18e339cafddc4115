import { DownloadLog } from '@/logger';
import type { TransferError, TransferOptions, TransferProgress, Transferred } from '../transfer';
import { Downloader } from './Downloader';

export interface SimpleConfig extends Pick<
  TransferOptions,
  'fileName' | 'override' | 'timeout' | 'withLogin' | 'isHarmless'
> {
  url: string;
  targetPath: string;
}

/** The last event of a run is always "end", "error" or "stop". */
export type SimpleCallback = (
  ...event: ['start'] | ['progress', TransferProgress] | ['end', Transferred] | ['error', TransferError] | ['stop']
) => void;

const PROGRESS_EVERY_MS = 1000;

/** Downloads one file and reports to a callback. */
export class SimpleNodeDownload {
  private readonly downloader: Downloader;

  constructor(
    { url, targetPath, ...options }: SimpleConfig,
    private readonly callback: SimpleCallback,
  ) {
    this.downloader = new Downloader(url, targetPath, {
      ...options,
      progressThrottle: PROGRESS_EVERY_MS,
      onStart: () => callback('start'),
      onProgress: (progress) => callback('progress', progress),
    });
  }

  start(): void {
    this.downloader.start().then(
      (done) => this.callback('end', done),
      (error: TransferError) => {
        if (error.fault === 'stopped') return this.callback('stop');
        DownloadLog.error('SimpleNodeDownload error', error.message);
        this.callback('error', error);
      },
    );
  }

  stop(): void {
    this.downloader.stop();
  }
}
