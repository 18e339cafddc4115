/*
 * Handles what pages report about failed loads, reloads and the network. Most of the work is
 * passed on to the launch service; the handlers here decide whether it is due, from the open room,
 * the stored notes and the id of the page that reports.
 */
import { BeforeClass } from '@/business/BaseLaunchService';
import { homeStorage } from '@/business/BaseLaunchService/homeStorage';
import { getMainWindow } from '@/business/BaseLaunchService/window';
import { replaceFailedPage } from '@/business/BaseLaunchService/lostPage';
import { networkHasGone, networkIsBack } from '@/business/BaseLaunchService/network';
import { isRoomOpen } from '@/business/BaseLaunchService/window';
import { localData } from '@/data/localData';
import { memoryData } from '@/data/memoryData';
import { MemoryKey } from '@/enum/storeKeys';
import globalEventHub, { IAppGlobalEventEnum } from '@/lifecycle/AppEvent';
import { BeforeClassLog, IpcLog } from '@/logger';
import { errorJson } from '@/utils/errors';
import type { HandlersV1 } from '../types';

/** Moves the home window between its online page, its offline page and the error page. */
export const navigationHandlers = {
  AppLoadFail() {
    // Noted even while a room is open, when the failed page is not replaced.
    memoryData.set(MemoryKey.apmEe, '页面加载失败');
    if (isRoomOpen()) IpcLog.info('页面加载失败，但教室已打开，不执行操作');
    else void replaceFailedPage();
  },

  ReloadPage() {
    try {
      const noted = localData.get<{ state?: unknown }>('offlineCachOrErrorPage');
      const url = getMainWindow()?.page.url().toLowerCase() ?? '';
      // Goes online only from a noted offline or error state, or from an address with "error" in
      // it. The address is in lower case by now, so "Error.html" matches too.
      if (noted?.state === 'yes' || url.indexOf('error') > 0) {
        BeforeClass.mainWinLoadUrl(BeforeClass.pageList().online, true);
      }
    } catch (error) {
      BeforeClassLog.error('ReloadPage加载错误', errorJson(error));
    }
  },

  online: () => networkIsBack(),

  async offline(_event, [fromid]) {
    // Announced whichever page reports it, but only the page whose id is stored under
    // BeforeClassBwId sets off networkHasGone.
    globalEventHub.emit(IAppGlobalEventEnum.APP_OFFLINE);
    if (isRoomOpen()) IpcLog.info('离线，但教室已打开,不操作mainWidows');
    if (fromid === memoryData.get(MemoryKey.BeforeClassBwId)) await networkHasGone();
  },

  IsNetWorkAlive(event) {
    const state: string | undefined = memoryData.get(MemoryKey.isOnline);
    // The text 'undefined' counts as online. A state that is none of these three texts gets no
    // reply.
    if (state === 'online' || state === 'undefined') event.reply('RetIsNetWorkAlive', { isAlive: true });
    if (state === 'offline') event.reply('RetIsNetWorkAlive', { isAlive: false });
  },

  krvLocalStorage: ({ sender }, [, entries]) => homeStorage.arrived(sender.page, entries),
} satisfies Partial<HandlersV1>;
