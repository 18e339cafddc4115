import { apmTool, FlowHookId, v2MonitorManage } from '@/common/monitor';
import { doubleCloud } from '@/common/network';
import { PC_STAGE_ENUM } from '@/config/businessConfig';
import { CatchStatus, ContainerFlag, MainWindowOptions } from '@/enum/container';
import { host, type HostWindow, type HostWindows } from '@/shell';
import { BwLog, BwmLog } from '@/logger';
import { errorJson } from '@/utils/errors';
import type { CrashNotice } from '../views/types';
import { RoomMessages } from './RoomMessages';

/** What else ends with a room; whoever opens the room hands it in. */
export interface RoomServices {
  /** Changes the stage of the class. */
  switchStage(stage: string, options: object): Promise<void>;
  /** Forgets the room's business containers, whose views have gone. */
  resetContainers(): Promise<void>;
}

/** No part of the end may hold the window back for longer. */
const PATIENCE_MS = 3000;

/** How a room ends: in its order, or because its page has crashed. */
export abstract class RoomEnd extends RoomMessages {
  readonly eleWindowList = new Map<number, HostWindow>();
  isClosed = false;
  /** The room is being taken down, once for all who ask. */
  private ending: Promise<void> | undefined;

  constructor(
    private readonly services: RoomServices,
    protected readonly windows: HostWindows = host.windows,
  ) {
    super();
  }

  get isEnding(): boolean {
    return this.ending !== undefined;
  }

  /** Takes the room down and closes its window, whatever fails. `isClosing`: the window closes already by itself. */
  async close(isClosing = false): Promise<void> {
    if (this.isClosed) return;
    await (this.ending ??= this.takeDown());
    if (isClosing) this.isClosed = true;
    else await this.currentWindowClose();
  }

  async currentWindowClose(): Promise<void> {
    const window = this.currentWindow;
    if (!window || window.isDestroyed()) return;
    if (window.page.toolsOpen()) window.page.closeTools();
    // First, because whoever listens to the window comes back into `close`.
    this.isClosed = true;
    try {
      window.close();
    } catch (error) {
      BwmLog.error(`关闭BW_异常_${errorJson(error)}`);
    }
    // Nothing is left of the room that a refusal could save.
    if (!window.isDestroyed()) window.destroy();
    await window.whenClosed();
  }

  /** Ends the window and its views at once. */
  async destory(): Promise<void> {
    try {
      this.manager.destroy();
      this.window.destroy();
      this.monitorLog(true, CatchStatus.DOING, 'BW销毁_结束');
    } catch (error) {
      this.monitorLog(false, CatchStatus.DOING, `BW销毁_异常_${errorJson(error)}`);
    }
  }

  /** Tells when the process of the window's page, or of a view's, is gone. */
  listenRenderProcessGone(callback: (notice: CrashNotice) => void): void {
    this.manager.dealCrashed(callback);
    this.window.page.on('gone', (details) => {
      const text = JSON.stringify(details);
      BwLog.info(`BW渲染进程奔溃_${text}`);
      apmTool._log2APM({ bus_interroom_exit: 2 });
      this.performanceTrack(FlowHookId.CRASHED);
      this.monitorLog(false, CatchStatus.EVENT, `webContents渲染进程崩溃_render-process-gone:${text}`);
      callback({ ...details, name: MainWindowOptions.NAME, type: ContainerFlag.BW });
    });
  }

  private async takeDown(): Promise<void> {
    await inTime(() => this.services.switchStage(PC_STAGE_ENUM.EXIT_ROOM, {})).catch((error: unknown) =>
      BwmLog.error(`退出直播教室_异常_${errorJson(error)}`),
    );
    this.performanceTrack(FlowHookId.DESTORY);
    BwmLog.info('退出直播教室_开始');
    try {
      this.eleWindowList.clear();
      this.browserViewManager?.destroy();
      await inTime(() => this.services.resetContainers());
      await inTime(() => doubleCloud.removeCourseRules());
      v2MonitorManage.closeListenTask();
      this.mainProcessListener = [];
      this.performanceTrack(FlowHookId.DESTORYED);
      this.moveOutOfSight();
    } catch (error) {
      BwmLog.error(`退出直播教室_异常_${(error as Error).message}`);
      this.performanceTrack(FlowHookId.DESTORYERROR);
    }
  }

  private moveOutOfSight(): void {
    const [x, y] = this.window.contentSize();
    if (!x || !y) return;
    this.window.setBounds({ x, y });
    BwmLog.info('退出直播教室_移动课中BW位置_右下角隐藏', [x, y]);
  }
}

async function inTime(work: () => Promise<void>): Promise<void> {
  let timer: NodeJS.Timeout | undefined;
  const late = new Promise<never>((_, fail) => {
    timer = setTimeout(() => fail(new Error(`not within ${PATIENCE_MS} ms`)), PATIENCE_MS);
  });
  await Promise.race([(async () => work())(), late]).finally(() => clearTimeout(timer));
}
