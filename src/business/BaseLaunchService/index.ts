import { pageApi } from '@/common/application/pageApi';
import { open } from '@/common/application/windows/open';
import { pageScripts } from '@/common/application/windows/pageScripts';
import { SuperWindow } from '@/common/application/windows/SuperWindow';
import { SHOW_WITHIN_MS } from '@/common/application/windows/windowDefaults';
import { APP_CONFIG } from '@/config/businessConfig';
import { memoryData } from '@/data/memoryData';
import { MemoryKey } from '@/enum/storeKeys';
import type { PageOptions } from '@/shell';
import { BeforeClassLog } from '@/logger';
import { errorJson } from '@/utils/errors';
import { BeforeClassReady, mainWindowEvents, NoticeCheckAppUpgrade, SetHwnd } from './events';
import { dragStyle } from './inPage';
import { isStuck, replaceLostPage } from './lostPage';
import { showOfflinePage } from './network';
import { getOnlinePageUrl, pageList, pagesForArguments, unCode } from './pages';
import type { Distrust } from './schoolInReach';
import { bringToFront, getMainWindow, mainWinLoadUrl, openRooms, setMainWindow, showMainWindow } from './window';

/** The scripts of the first generation. With `isHomePage`, the page's storage follows it to the offline page. */
function homePageScripts(): PageOptions {
  const scripts = pageScripts('index');
  return { ...scripts, values: { ...scripts.values, isHomePage: true } };
}

/** The home window. It stays while class rooms open and close. */
export class BeforeClass {
  // @offered: the functions as members of this class. The client itself imports them.
  static readonly getMainWindow = getMainWindow;
  static readonly mainWinLoadUrl = mainWinLoadUrl;
  static readonly showMainWindow = showMainWindow;
  static readonly pageList = pageList;
  static readonly getOnlinePageUrl = getOnlinePageUrl;
  static readonly unCode = unCode;
  static readonly mainWindowEvents = mainWindowEvents;
  static readonly BeforeClassReady = BeforeClassReady;
  static readonly SetHwnd = SetHwnd;
  static readonly NoticeCheckAppUpgrade = NoticeCheckAppUpgrade;

  static createMainWindow(online: boolean, distrust?: Distrust): void {
    // The page API is set up only for the first home window. Later ones use it too, also after a crash.
    if (!getMainWindow() && memoryData.get('isReload') !== 1) {
      pageApi.get().ipcInit();
      BeforeClassLog.info('[课前页]ipc创建结束');
    }
    memoryData.set('isReload', 0);

    const window = SuperWindow.createBrowserWindow({
      show: false,
      movable: true,
      resizable: false,
      title: APP_CONFIG.windowTitle,
      icon: APP_CONFIG.windowIcon,
      page: { ...homePageScripts(), showWithinMs: SHOW_WITHIN_MS },
    });
    replaceLostPage(window);
    window.page.on('load-failed', () => pageApi.get().loadFailed(window));
    setMainWindow(window);
    try {
      pageApi.get().serveHomePage(window);
    } catch (error) {
      BeforeClassLog.error('[课前页]：离线下载启动失败', errorJson(error));
    }

    const pages = pageList();
    if (online) {
      window.page.on('load-finished', () => void window.page.insertStyle(dragStyle).catch(() => undefined));
    }
    memoryData.set(MemoryKey.BeforeClassBwUrl, pages.online);
    memoryData.set(MemoryKey.BeforeClassBwId, window.id);
    if (online) mainWinLoadUrl(pages.online, true);
    else showOfflinePage(distrust);
    mainWindowEvents(window);
  }

  /** Called when the client is started again. Opens the addresses of the client's scheme among the arguments. */
  static handleSecondInstance(commandLine: readonly string[]): void {
    const window = getMainWindow();
    if (!window || window.isDestroyed()) return;
    const show = (url: string): void => {
      open(window.page, url).catch((error: unknown) => BeforeClassLog.error('[课前页]：打开失败', errorJson(error)));
    };
    const urls = pagesForArguments(commandLine);
    urls.forEach(show);
    // The error page asks the pupil to open the client again, and the school may have recovered.
    if (urls.length === 0) void isStuck(window).then((mustLoad) => mustLoad && show(getOnlinePageUrl()));
    if (window.isMinimized()) window.restore();
    // In class, the home window is hidden.
    const room = openRooms().find((one) => one.isVisible());
    if (room) bringToFront(room);
  }

  /** @offered */
  static _handleSecondInstance(_argv: readonly string[]): void {}
}
