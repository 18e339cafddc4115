import { write } from '../../render/pageConsole';
import { preDownloadSample } from './samples';

export function testPreDownload(): void {
  const done = (report: unknown): void => write('handleDownloadDone', report);
  window.KCefClient!.invokeMethod('startPreDownload', preDownloadSample, done);
}

export function testStopPreDownload(): void {
  window.KCefClient!.invokeMethod('stopPreDownload', 123);
}
