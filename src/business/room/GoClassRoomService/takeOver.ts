import type { HostWindow } from '@/shell';
import { keepAwake, letSleep } from '../baseRoomController/presence';
import { errorBox, hideHome, showHome } from '../baseRoomController/roomWindow';
import { loadingPage, roomLaunchV1 } from './roomLaunchV1';

interface Class {
  bizLine: unknown;
  /** Leaves the class, as its page would. */
  leave(): void;
  /** The room hides the home window itself, once it can be seen. */
  hidesHomeLater?: boolean;
}

/**
 * What the first-generation room and the offline room share: their window takes the place of the home window, under the
 * loading overlay at first, and gives it back however it is closed.
 */
export function takeOverFromHome(window: HostWindow, lesson: Class): void {
  if (!lesson.hidesHomeLater) hideHome();
  keepAwake();
  window.on('close', () => {
    showHome();
    letSleep();
  });
  window.page.on('load-stopped', () => roomLaunchV1.mianReady());
  // The window has no frame: nothing on the browser's own error page leads out of it.
  const stop = window.page.on('load-failed', ({ isMainFrame }) => {
    if (!isMainFrame || window.isDestroyed()) return;
    stop();
    lesson.leave();
    void window.whenClosed().then(errorBox.broken);
  });
  roomLaunchV1.init({ remoteWin: window, launchUrl: loadingPage(lesson.bizLine) });
}
