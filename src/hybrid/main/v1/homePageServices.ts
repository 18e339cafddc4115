import { LectureDownloadManager } from '@/business/download/offline-courseware';
import { FileManager } from '@/common/system/file-manager';
import type { HostWindow } from '@/shell';
import { KCefClientEmitOnBackend } from './emitOnBackend';

let bus: KCefClientEmitOnBackend | undefined;

/** Gives the home window its end of the bus and, through it, downloads and files. A later one takes over what is there. */
export function serveHomePage(window: HostWindow): void {
  if (bus) {
    bus.setWindow(window);
    return;
  }
  bus = new KCefClientEmitOnBackend(window);
  void new LectureDownloadManager(bus)._start();
  new FileManager(bus);
}
