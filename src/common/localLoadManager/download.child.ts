// The download process. It downloads and unpacks front-end modules, and ends with the client.
import { print } from '@/utils/print';
import type { DownloadMessage } from '@/utils/preload';
import { PackageDownload } from './packageDownload';
import { USER_AGENT } from './useDownload';

const userAgent = process.env[USER_AGENT];
const download = new PackageDownload(userAgent ? { 'user-agent': userAgent } : {});

process.on('message', (message: DownloadMessage) => {
  download.run(message).catch((error: Error) => print('[Talvik]', message.params.filename, error.message));
});
process.on('disconnect', () => process.exit());
