import { getMainWindow } from '@/business/BaseLaunchService/window';
import { steps } from '@/business/setup/steps';
import { doubleCloud } from '@/common/network';
import { ExitRoomType } from '@/enum/common';
import { host, type HostWindow } from '@/host/shell';
import { GoClassRoomLog as log } from '@/logger';
import { loggerHelper } from '@/service/logUpload';
import { type Entry, type EntryOwner, IAPPStageEnum, IEntryEnum } from './types';

export interface ExitRequest {
  from: ExitRoomType;
  /** For a page of the first generation: its window, by number or by its page's address, and the page's arguments. */
  options?: readonly unknown[] | Record<string, unknown>;
}

/** Tells the home page that a room or player has closed; its lists may have changed. */
export function tellHomeOfExit(arg: unknown): void {
  const home = getMainWindow();
  home?.page.send('OnExitVideoShow', { name: 'OnExitVideoShow', arg, fromid: home.id });
}

function windowOf(id: unknown): HostWindow | undefined {
  if (typeof id === 'number') return host.windows.byId(id);
  return host.windows.all().find(({ page }) => typeof id === 'string' && id !== '' && page.url().includes(id));
}

/** Leaves a class. */
export class ExitRoomEntry implements Entry<ExitRequest> {
  constructor(readonly appManager: EntryOwner) {}

  async execute(request: ExitRequest): Promise<boolean> {
    void this.handleExitRoom(request);
    return true;
  }

  async handleExitRoom(request: ExitRequest): Promise<void> {
    log.info('exit room from:', request.from);
    if (request.from === ExitRoomType.fromActionV1) await this.leaveFirstGeneration(request.options);
    else await steps.leaveRoom(request);
  }

  private async leaveFirstGeneration(options: ExitRequest['options']): Promise<void> {
    try {
      await doubleCloud.removeCourseRules();
      const window = windowOf(Array.isArray(options) ? options[0] : undefined);
      if (!window) throw new Error('no such window');
      window.close();
      void loggerHelper._action();
      tellHomeOfExit(options);
      log.info('V1退出教室成功');
    } catch (error) {
      log.error('退出教室异常', error);
    }
    this.appManager.stage(IAPPStageEnum.APP_INDEX_PAGE, { from: IEntryEnum.ExitRoomEntry });
  }
}
