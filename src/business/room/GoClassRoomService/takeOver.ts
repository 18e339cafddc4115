import { once } from 'lodash-es';
import type { HostWindow } from '@/shell';
import { keepAwake, letSleep } from '../baseRoomController/presence';
import { errorBox, showHome } from '../baseRoomController/roomWindow';
import { loadingPage, roomLaunchV1 } from './roomLaunchV1';

interface Class {
  bizLine: unknown;
  /** Leaves the class, as its page would. */
  leave(): void;
}

export function warnOfRefusal(open: string, refused: string): void {
  console.warn('已经有教室打开，当前打开教室请求被拒绝当前打开的教室地址', open, '被拒绝的教室地址', refused);
}

let latest: HostWindow | undefined;

/**
 * Makes way for the next room: two would share the home window, the blocker and the requests of their pages. Ends when
 * the window is gone, since what its page asks as it closes is still meant for itself.
 */
export async function closeTakenOver(): Promise<void> {
  latest?.close();
  await latest?.whenClosed();
}

/**
 * What the first-generation room and the offline room share: their window takes the place of the home window, under the
 * loading overlay at first, and gives it back however it is closed.
 */
export function takeOverFromHome(window: HostWindow, lesson: Class): void {
  latest = window;
  keepAwake();
  window.on('close', () => {
    showHome();
    letSleep();
  });
  window.page.on('load-stopped', () => roomLaunchV1.mianReady());
  // The window has no frame: without its page nothing leads out of it.
  const giveUp = once(() => {
    if (window.isDestroyed()) return;
    lesson.leave();
    void window.whenClosed().then(errorBox.broken);
  });
  window.page.on('gone', giveUp);
  window.page.on('load-failed', ({ isMainFrame }) => {
    if (isMainFrame) giveUp();
  });
  roomLaunchV1.init({ remoteWin: window, launchUrl: loadingPage(lesson.bizLine) });
}
