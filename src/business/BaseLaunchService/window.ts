import { mark, pointName } from '@/common/application/marks';
import { open } from '@/common/application/windows/open';
import { pupilsWindows } from '@/common/application/windows/ownPage';
import { studentAppConfig } from '@/config/studentAppConfig';
import { memoryData } from '@/data/memoryData';
import { MemoryKey } from '@/enum/storeKeys';
import type { HostWindow } from '@/shell';
import { BeforeClassLog } from '@/logger';
import { errorJson } from '@/utils/errors';
import { globalBwController } from '../setup/windowFactory';
import { homeStorage } from './homeStorage';
import { openable, withoutFormerHost } from './pages';

/** A page that does not finish loading is shown after this time, but not before it has a picture. */
const SHOW_AFTER_MS = 5000;

let mainWindow: HostWindow | null = null;
let hasPicture: Promise<void> = Promise.resolve();

/** Returns the home window, or null before the first one is made. */
export const getMainWindow = (): HostWindow | null => mainWindow;

export function setMainWindow(window: HostWindow): void {
  mainWindow = window;
  hasPicture = new Promise((done) => window.once('ready-to-show', done));
}

/**
 * Shows the home window when it has a picture. Until then the launch window stays, as an empty window has no buttons.
 */
export const showOnceFilled = (): Promise<void> => hasPicture.then(showMainWindow);

/**
 * Loads a page into the home window and makes sure that the window is shown after a while. `query` is for local pages.
 */
export function mainWinLoadUrl(url: string, online: boolean, query = ''): void {
  const window = getMainWindow();
  if (!window) return;
  setTimeout(() => void showOnceFilled(), SHOW_AFTER_MS);
  BeforeClassLog.info('[课前页]：加载URL前网络状态判断', online);
  const address = openable(withoutFormerHost(url));
  // The players that the offline page opens need the version. The address of the online page already contains it.
  const search = online ? '' : `?versionCode=${studentAppConfig._get('appVersionCode')}${query}`;
  const load = (): void => {
    open(window.page, address, { search }).catch((error: unknown) =>
      BeforeClassLog.error('[课前页]：打开失败', address, errorJson(error)),
    );
    BeforeClassLog.info('[课前页]：打开:', address);
  };
  if (online) load();
  else void homeStorage.readyForOffline().then(load);
}

/** Returns the open windows of rooms and players. The launch window does not count, as it closes by itself. */
export const openRooms = (): HostWindow[] =>
  pupilsWindows().filter((window) => window !== mainWindow && window !== globalBwController.launchBw);

export function bringToFront(window: HostWindow): void {
  if (window.isMinimized()) window.restore();
  // The browser takes a minimised window in full screen for one in sight. This brings it back, too.
  window.focus();
}

export const isRoomOpen = (): boolean => openRooms().length > 0;

/** Resolves when all rooms and players that are open now have closed. */
export const roomsClosed = (): Promise<unknown> => Promise.all(openRooms().map((room) => room.whenClosed()));

/** During a class the home window is not on the taskbar. */
export const isInClass = (home: HostWindow): boolean => home.state().skipTaskbar === true;

/** Returns whether the upgrade window is open in place of the home window. A mere look for upgrades hides nothing. */
export const waitsForUpgrade = (): boolean =>
  memoryData.get(MemoryKey.isOpenAppUpgrade) === 'yes' && memoryData.get(MemoryKey.isOpenUpDateWindow) === 1;

/** Returns whether the launch window is still open, that is, whether the home window has not been shown yet. */
export const isStarting = (): boolean => globalBwController.launchBw?.isDestroyed() === false;

/** Shows the home window, unless it waits for an upgrade. Closes the launch window in both cases. */
export function showMainWindow(): void {
  const window = getMainWindow();
  if (!window || window.isDestroyed() || window.isVisible()) return;
  if (isInClass(window)) return;
  if (waitsForUpgrade()) {
    BeforeClassLog.info('[课前页]：版本更新进行中，不显示主窗口');
  } else {
    mark(pointName.showBeforeClass);
    BeforeClassLog.info('[课前页]：显示mainWindow ');
    window.show();
  }
  const { bw, launchBw } = globalBwController;
  if (launchBw && !launchBw.isDestroyed()) bw._closeBw(launchBw.id);
}
