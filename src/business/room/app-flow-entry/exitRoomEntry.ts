import { getMainWindow } from '@/business/BaseLaunchService/window';
import type MainWindow from '@/common/application/windows/room/MainWindowManager';
import { UpLoad } from '@/common/monitor';
import { doubleCloud } from '@/common/network/cloudRules/store';
import { memoryData } from '@/data/memoryData';
import { ExitRoomCloseType, ExitRoomType } from '@/enum/common';
import { MemoryKey } from '@/enum/storeKeys';
import { host, type HostWindow } from '@/shell';
import { IAppGlobalEventEnum } from '@/lifecycle/AppEvent';
import { GoClassRoomLog as log } from '@/logger';
import { EV2AppInit } from '../baseRoomController/EV2AppInit';
import { presentClass } from '../presentClass';
import { type Entry, type EntryOwner, type ExitRequest, IAPPStageEnum, IEntryEnum } from './types';

/** Ids of the windows whose exit was reported to the home page. */
const told = new Set<unknown>();

/**
 * Tells the home page that a room or player has closed, since its lists may have changed. Waits for a window that is
 * still closing, because its page saves at the very end how far the lesson was watched.
 */
export async function tellHomeOfExit(arg: unknown, window?: HostWindow): Promise<void> {
  if (Array.isArray(arg)) told.add(arg[0]);
  await window?.whenClosed();
  const home = getMainWindow();
  home?.page.send('OnExitVideoShow', { name: 'OnExitVideoShow', arg, fromid: home.id });
}

/** Tells the home page that a window is gone, unless its exit was reported before. */
export function tellHomeOfClose(window: number): void {
  if (!told.has(window)) void tellHomeOfExit([window]);
}

/** Leaves a class. */
export class ExitRoomEntry implements Entry<ExitRequest> {
  /** The rooms that were left, since a page may ask more than once. */
  private readonly left = new WeakSet<MainWindow>();

  constructor(readonly appManager: EntryOwner) {}

  async execute(request: ExitRequest): Promise<boolean> {
    void this.handleExitRoom(request);
    return true;
  }

  async handleExitRoom(request: ExitRequest): Promise<void> {
    log.info('exit room from:', request.from);
    switch (request.from) {
      case ExitRoomType.fromActionV1:
        return this.leaveFirstGeneration(request.options);
      case ExitRoomType.fromActionV2:
        return this.leaveSecondGeneration(request.options.config, request.options.v2MainWindow);
      case ExitRoomType.fromWindowClose:
        memoryData.set(MemoryKey.isExitClassRoom, 0);
        UpLoad.closeDetection();
        await EV2AppInit.doClose(request.options.liveRoomWindow, true);
        return this.backToIndexPage();
      case ExitRoomType.fromWindowCrash:
        this.appManager.emit(IAppGlobalEventEnum.APP_REENTER_ROOM, { doClose: true });
        return;
      case ExitRoomType.fromActionDispatch:
        // The rest follows when the window reports that it closes.
        return EV2AppInit.doClose(EV2AppInit.mainWindow, true);
    }
  }

  private leaveFirstGeneration(options: readonly [window: number, ...args: unknown[]]): void {
    try {
      const window = host.windows.byId(options[0]);
      if (!window) throw new Error('no such window');
      memoryData.set('islogupload', 1);
      // A module of the school can open such a room, too. Its page may have fetched rules, which no class takes along.
      if (!presentClass.hasWindow) void doubleCloud.removeCourseRules();
      window.close();
      void tellHomeOfExit(options, window);
      log.info('V1退出教室成功');
    } catch (error) {
      log.error('退出教室异常', error);
    }
    this.backToIndexPage();
  }

  private async leaveSecondGeneration(config: unknown, room: MainWindow | undefined): Promise<void> {
    log.info('退出教室传参', config);
    if (!room) {
      log.info('mainWindow不存在');
      return;
    }
    if (this.left.has(room)) return;
    this.left.add(room);
    if (!room.isClosed) memoryData.set(MemoryKey.isExitClassRoom, ExitRoomCloseType.action);
    EV2AppInit.leave(room);
    try {
      await room.close();
      void tellHomeOfExit(config);
      log.info('V2退出教室成功');
    } catch (error) {
      log.error('退出教室异常', error);
    }
  }

  private backToIndexPage(): void {
    this.appManager.stage(IAPPStageEnum.APP_INDEX_PAGE, { from: IEntryEnum.ExitRoomEntry });
  }
}
