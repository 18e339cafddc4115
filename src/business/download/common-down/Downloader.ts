import { DownloadLog } from '@/logger';
import { transfer, type TransferOptions, type Transferred } from '../transfer';

/** Downloads one file, once. */
export class Downloader {
  private readonly stopper = new AbortController();

  constructor(
    private readonly url: string,
    private readonly folder: string,
    private readonly options: Omit<TransferOptions, 'signal'> = {},
  ) {}

  /** Rejects with a `TransferError` after a failure or a stop. */
  start(): Promise<Transferred> {
    DownloadLog.info('Downloader', this.url, this.folder, this.options.fileName ?? '');
    return transfer(this.url, this.folder, { ...this.options, signal: this.stopper.signal });
  }

  stop(): void {
    this.stopper.abort();
  }
}
