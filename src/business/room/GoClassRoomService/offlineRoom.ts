import { pageApi } from '@/common/application/pageApi';
import MainWindow from '@/common/application/windows/room/MainWindowManager';
import { memoryData } from '@/data/memoryData';
import { ExitRoomType } from '@/enum/common';
import { MemoryKey } from '@/enum/storeKeys';
import { host, type HostWindow } from '@/shell';
import { GoClassRoomLog as log } from '@/logger';
import { isMac } from '@/utils/platform';
import { classFlow } from '../baseRoomController/classFlow';
import { errorBox, hideHome, mixRoomOptions } from '../baseRoomController/roomWindow';
import { PCStageSwitch } from '../stage';
import { type BuiltInPage, pageOfOfflineRoom } from './roomAddress';
import { takeOverFromHome } from './takeOver';

/** `url` of the player, `uid` of the pupil, `id` of the stored lesson, and perhaps its `bizLine`. */
type LaunchOptions = Record<string, unknown>;

/** Opens the built-in player of downloaded mixed-room lessons. */
export class OfflineRoomLauncher {
  /** What was asked for last. */
  arg: LaunchOptions | undefined;
  mainWindow: HostWindow | undefined;

  get isOpen(): boolean {
    return this.mainWindow?.isDestroyed() === false;
  }

  /** Answers whether the room has opened. */
  async GoClassRoom(arg: LaunchOptions): Promise<boolean> {
    log.info('融合离线进教室参数', arg);
    const page = pageOfOfflineRoom(arg);
    if (!page) {
      errorBox.badAddress();
      return false;
    }
    this.arg = arg;
    // Requests are served with one room, so an earlier one could not be left any more. What it asks as it closes is
    // still meant for itself.
    this.mainWindow?.close();
    await this.mainWindow?.whenClosed();
    return this.arg === arg && this.open(page, arg.bizLine);
  }

  private open({ path, search }: BuiltInPage, bizLine: unknown): boolean {
    // A recorded lesson has no business containers.
    const manager = new MainWindow({ switchStage: PCStageSwitch, resetContainers: async () => {} });
    const window = manager.createBrowserWindow(mixRoomOptions(), 'offlineBwPreload');
    if (!window) return false;
    this.mainWindow = window;
    window.setFullScreen(false);
    window.once('ready-to-show', () => layOut(window));
    // Or the next live room that is closed by its cross would count as left by its page.
    window.on('closed', () => memoryData.set(MemoryKey.isExitClassRoom, 0));
    pageApi.get().setMainWindow(manager);
    const options = { config: { bwId: window.id }, v2MainWindow: manager };
    takeOverFromHome(window, {
      bizLine,
      hidesHomeLater: isMac,
      leave: () => classFlow.get().exitRoom({ from: ExitRoomType.fromActionV2, options }),
    });
    void manager.loadURL(path, { search });
    return true;
  }
}

function layOut(window: HostWindow): void {
  if (window.isMaximized() || window.isDestroyed()) return;
  if (!isMac) {
    window.maximize();
    window.focus();
    return;
  }
  window.hide();
  setImmediate(() => {
    if (window.isDestroyed()) return;
    window.setBounds({ ...host.displays.primary().workArea, x: 0, y: 0 });
    window.setResizable(false);
    window.setMovable(false);
    window.show();
    hideHome();
  });
}

export const EV2OfflineClassroomLaunch = new OfflineRoomLauncher();
