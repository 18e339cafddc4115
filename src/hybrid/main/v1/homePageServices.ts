import { LectureDownloadManager } from '@/business/download/offline-courseware';
import { FileManager } from '@/common/system/file-manager';
import type { HostWindow } from '@/shell';
import { KCefClientEmitOnBackend } from './emitOnBackend';

let bus: KCefClientEmitOnBackend | undefined;
let downloads: Promise<LectureDownloadManager> | undefined;

/** The client's only queue of lessons. Resolves when the queue is ready. */
export function lessonDownloads(): Promise<LectureDownloadManager> {
  if (!downloads) throw new Error('there has been no home window yet');
  return downloads;
}

/** Connects the home window to the bus, and through it to downloads and files. A later home window takes these over. */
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
