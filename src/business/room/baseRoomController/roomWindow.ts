import { getMainWindow, waitsForUpgrade } from '@/business/BaseLaunchService/window';
import { containerManager } from '@/business/container/ContainerManager';
import { pageApi } from '@/common/application/pageApi';
import { pupilsWindows } from '@/common/application/windows/ownPage';
import MainWindow from '@/common/application/windows/room/MainWindowManager';
import { SanLiveWindowOptions, WindowOptions } from '@/config/windowConfig';
import { localData } from '@/data/localData';
import { LocalDataKey } from '@/enum/storeKeys';
import { host, type HostWindow, type WindowOptions as HostWindowOptions } from '@/shell';
import { EV2AppInitLog as log } from '@/logger';
import { isMac } from '@/utils/platform';
import { sleep } from '@/utils/timer';
import { PCStageSwitch } from '../stage';

/** The pages that a room can show: those of the mixed room, or the three-split-screen ones before and after it. */
export type RoomPageKind = 'mixRoom' | 'sanLive';

/** The home window and one more may be open besides the room. */
const MOST_WINDOWS = 2;

/** The loading pages have the same colour. */
export const LOADING_COLOUR = '#eaf5f1';

/** The window covers a taskbar that takes up space. It is hidden until its page has something to show. */
export function mixRoomOptions(): HostWindowOptions {
  const { size, workArea } = host.displays.present();
  const hasTaskbar = size.width !== workArea.width || size.height !== workArea.height;
  return { ...WindowOptions, fullscreen: !isMac && hasTaskbar, show: false, backgroundColor: LOADING_COLOUR };
}

/**
 * Opens the window of a new room. Returns nothing if too many windows are open, unless the room follows another one.
 */
export function getNewMainWindow(kind: RoomPageKind, reload: boolean): MainWindow | undefined {
  const { length } = pupilsWindows();
  if (length > MOST_WINDOWS && !reload) {
    log.info('checkActiveWindow : ', length, reload);
    return undefined;
  }
  const manager = new MainWindow({
    switchStage: PCStageSwitch,
    resetContainers: () => containerManager.reset(),
  });
  const isSanLive = kind === 'sanLive';
  const window = isSanLive
    ? manager.createBrowserWindow({ ...SanLiveWindowOptions }, 'bwSanlive')
    : // After another class the home window is hidden, so the room cannot load behind it and is shown at once.
      manager.createBrowserWindow({ ...mixRoomOptions(), show: !isMac && !isHomeInSight() }, 'bw');
  if (!window) return undefined;
  if (!isMac && !window.isMaximized()) window.maximize();
  if (isSanLive) localData.set(LocalDataKey.IS_MAX, 'true');
  return manager;
}

/** Shows the room on the whole screen. */
export function layOut(window: HostWindow): void {
  if (!window.isMaximized()) {
    if (isMac) window.setBounds(host.displays.present().workArea);
    window.setResizable(false);
    window.setMovable(false);
    if (isMac) window.setFullScreen(true);
    else window.maximize();
  }
  window.show();
}

const isHomeInSight = (): boolean => getMainWindow()?.isVisible() ?? false;

export function showHome(): void {
  const home = getMainWindow();
  if (!home || home.isDestroyed()) return;
  home.setSkipTaskbar(false);
  if (waitsForUpgrade()) return;
  if (home.isMinimized()) home.restore();
  if (!home.isVisible()) home.show();
}

/** How long a change of windows waits for a picture. */
const LONGEST_CHANGE_MS = 1000;

/** Resolves when a room that has just been shown is drawn. What is in sight until then can go after that. */
export async function untilDrawn(room: HostWindow): Promise<void> {
  const script = 'new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(() => done())))';
  await Promise.race([room.page.run(script).catch(() => undefined), sleep(LONGEST_CHANGE_MS)]);
}

/** Removes the mask of the home page, which stays until the page hears that its window is shown. */
export function unmaskHome(): void {
  const home = getMainWindow();
  if (home && !home.isDestroyed() && home.isVisible()) pageApi.get().tellShown(home);
}

/** How long macOS needs to end the full screen of a class. Only then can the home window leave it, too. */
const FULL_SCREEN_ENDS_MS = 1000;

export function backToHome(): void {
  unmaskHome();
  showHome();
  if (isMac) setTimeout(leaveFullScreen, FULL_SCREEN_ENDS_MS);
}

function leaveFullScreen(): void {
  const home = getMainWindow();
  if (home && !home.isDestroyed() && home.isFullScreen()) home.setFullScreen(false);
}

export function hideHome(): void {
  const home = getMainWindow();
  if (!home || home.isDestroyed()) return;
  home.hide();
  home.setSkipTaskbar(true);
}

/** What the pupil reads when a room does not open or cannot go on. */
export const errorBox = {
  badAddress: (): void => void host.dialogs.error('进教室异常', '进教室参数异常(enter url)，请退出重新进入！'),
  broken: (): void => void host.dialogs.error('直播间异常', '直播间异常，请退出重新进入！'),
};
