import { BeforeClass, getMainWindow, homeStorage, isAtOfflinePage } from '@/business/BaseLaunchService';
import { replaceFailedPage } from '@/business/BaseLaunchService/lostPage';
import { globalBwController } from '@/business/setup/windowFactory';
import { APP_CONFIG } from '@/config/businessConfig';
import { localData } from '@/data/localData';
import { memoryData } from '@/data/memoryData';
import { MemoryKey } from '@/enum/storeKeys';
import { host, type HostWindow } from '@/shell';
import globalEventHub, { IAppGlobalEventEnum } from '@/lifecycle/AppEvent';
import { BeforeClassLog, IpcLog } from '@/logger';
import { errorJson } from '@/utils/errors';
import type { HandlersV1 } from '../types';

/** Rooms and players; the launch window closes by itself. */
const openRooms = (): HostWindow[] =>
  host.windows.all().filter((window) => window !== getMainWindow() && window !== globalBwController.launchBw);
const isRoomOpen = (): boolean => openRooms().length > 0;

const loadOnlinePage = (): void => BeforeClass.mainWinLoadUrl(BeforeClass.pageList().online, true);

const isOnline = (): boolean => memoryData.get(MemoryKey.isOnline) === 'online';

/** The browser tells of a network at once; names and the way to the school may take until then. */
const SETTLES_WITHIN_MS = 10_000;
const TRY_AGAIN_MS = 1000;
let backAt = -SETTLES_WITHIN_MS;

/** The network has gone during a class, and is not back yet. */
let isCutOff = false;
let waitsForRooms = false;

/** The browser does not say it once more when the pupil is back from class, to a home page without a network. */
async function goOfflineAfterClass(): Promise<void> {
  isCutOff = true;
  if (waitsForRooms) return;
  waitsForRooms = true;
  while (isRoomOpen()) await Promise.all(openRooms().map((room) => room.whenClosed()));
  waitsForRooms = false;
  if (isCutOff) await goOffline();
}

async function goOffline(): Promise<void> {
  const home = getMainWindow();
  if (!home || home.isDestroyed()) return;
  isCutOff = false;
  memoryData.set(MemoryKey.isOnline, 'offline');
  await homeStorage.save(home.page);
  if (!isOnline()) BeforeClass.mainWinLoadUrl(`file://${APP_CONFIG.pageOffline}`, false);
}

/** The home window between its online page, its offline page and the error page. */
export const navigationHandlers = {
  AppLoadFail() {
    memoryData.set(MemoryKey.apmEe, '页面加载失败');
    if (isOnline() && performance.now() - backAt < SETTLES_WITHIN_MS) {
      setTimeout(() => {
        if (isOnline()) loadOnlinePage();
      }, TRY_AGAIN_MS);
    } else if (isRoomOpen()) {
      IpcLog.info('页面加载失败，但教室已打开，不执行操作');
    } else {
      void replaceFailedPage();
    }
  },

  ReloadPage() {
    try {
      const noted = localData.get<{ state?: unknown }>('offlineCachOrErrorPage');
      const url = getMainWindow()?.page.url().toLowerCase() ?? '';
      if (noted?.state === 'yes' || url.indexOf('error') > 0) loadOnlinePage();
    } catch (error) {
      BeforeClassLog.error('ReloadPage加载错误', errorJson(error));
    }
  },

  async online() {
    globalEventHub.emit(IAppGlobalEventEnum.APP_ONLINE);
    isCutOff = false;
    // A page that was on its way when the network came back counts too.
    const wasOffline = memoryData.get(MemoryKey.isOnline) === 'offline' || isAtOfflinePage();
    memoryData.set(MemoryKey.isOnline, 'online');
    const home = getMainWindow();
    if (!wasOffline || !home) return;
    await homeStorage.leaveOffline(home.page);
    backAt = performance.now();
    // It may have gone again meanwhile.
    if (isOnline()) loadOnlinePage();
  },

  async offline(_event, [fromid]) {
    globalEventHub.emit(IAppGlobalEventEnum.APP_OFFLINE);
    const isHome = fromid === memoryData.get(MemoryKey.BeforeClassBwId);
    if (isHome && !isRoomOpen()) return goOffline();
    IpcLog.info('离线，但教室已打开,不操作mainWidows');
    if (isHome) await goOfflineAfterClass();
  },

  IsNetWorkAlive(event) {
    const state: string | undefined = memoryData.get(MemoryKey.isOnline);
    if (state === 'online' || state === 'undefined') event.reply('RetIsNetWorkAlive', { isAlive: true });
    if (state === 'offline') event.reply('RetIsNetWorkAlive', { isAlive: false });
  },

  krvLocalStorage: ({ sender }, [, entries]) => homeStorage.arrived(sender.page, entries),
} satisfies Partial<HandlersV1>;
