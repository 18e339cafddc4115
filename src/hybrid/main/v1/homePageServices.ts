import { LectureDownloadManager } from '@/business/download/offline-courseware';
import { FileManager } from '@/common/system/file-manager';
import type { HostWindow } from '@/shell';
import { KCefClientEmitOnBackend } from './emitOnBackend';

let bus: KCefClientEmitOnBackend | undefined;
let downloads: Promise<LectureDownloadManager> | undefined;

/** The client's one queue of lessons, once it is ready to take some. */
export function lessonDownloads(): Promise<LectureDownloadManager> {
  if (!downloads) throw new Error('there has been no home window yet');
  return downloads;
}

/** Gives the home window its end of the bus and, through it, downloads and files. A later one takes over what is there. */
export function serveHomePage(window: HostWindow): void {
  if (bus) {
    bus.setWindow(window);
    return;
  }
  bus = new KCefClientEmitOnBackend(window);
  const manager = new LectureDownloadManager(bus);
  downloads = manager._start().then(() => manager);
  new FileManager(bus);
}
