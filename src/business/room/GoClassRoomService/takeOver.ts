import { once } from 'lodash-es';
import type { HostWindow } from '@/shell';
import { EV2AppInit } from '../baseRoomController/EV2AppInit';
import { keepAwake } from '../baseRoomController/presence';
import { errorBox, showHome } from '../baseRoomController/roomWindow';
import { presentClass } from '../presentClass';
import { loadingPage, roomLaunchV1 } from './roomLaunchV1';

interface Class {
  /** Identifies the lesson. */
  lesson: string;
  bizLine: unknown;
  /** Leaves the class in the same way as its page does. */
  leave(): void;
}

export function warnOfRefusal(open: string, refused: string): void {
  console.warn('已经有教室打开，当前打开教室请求被拒绝当前打开的教室地址', open, '被拒绝的教室地址', refused);
}

let latest: HostWindow | undefined;

/**
 * Closes the present room before the next one opens, since two rooms would share the home window and the requests
 * of their pages. Waits until the window is gone: its page may still send requests while it closes.
 */
export async function closeTakenOver(): Promise<void> {
  latest?.close();
  await latest?.whenClosed();
}

/**
 * Waits for the rooms that are closing. The pupil sees the home window already, but the class is not over, and its page
 * may still send requests.
 */
export async function roomsHaveClosed(): Promise<void> {
  const live = EV2AppInit.enter ? undefined : EV2AppInit.mainWindow;
  await Promise.all([live?.whenClosed(), latest?.isDestroyed() && latest.whenClosed()]);
  // Those who have opened the rooms get their turn first.
  await new Promise(setImmediate);
}

/**
 * Puts the window of a first-generation room or an offline room in the place of the home window. The loading overlay
 * covers it at first. However the window is closed, the home window comes back.
 */
export function takeOverFromHome(window: HostWindow, lesson: Class): void {
  latest = window;
  presentClass.open(lesson.lesson);
  keepAwake();
  window.on('close', showHome);
  window.on('closed', () => presentClass.close());
  window.page.on('load-stopped', () => roomLaunchV1.mianReady());
  // The window has no frame. Without its page the pupil could not leave it.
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
