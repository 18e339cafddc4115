import { pageApi } from '@/common/application/pageApi';
import MainWindow from '@/common/application/windows/room/MainWindowManager';
import { storedLesson } from '@/common/system/file-manager/lessons';
import { ExitRoomType } from '@/enum/common';
import { host, type HostWindow } from '@/shell';
import { feLogger, GoClassRoomLog as log } from '@/logger';
import { isMac } from '@/utils/platform';
import { classFlow } from '../baseRoomController/classFlow';
import { EV2AppInit } from '../baseRoomController/EV2AppInit';
import { errorBox, hideHome, mixRoomOptions } from '../baseRoomController/roomWindow';
import { PCStageSwitch } from '../stage';
import { type BuiltInPage, pageOfOfflineRoom } from './roomAddress';
import { closeTakenOver, roomsHaveClosed, takeOverFromHome, warnOfRefusal } from './takeOver';

/** The `url` of the player, the `uid` of the pupil, the `id` of the stored lesson, and perhaps its `bizLine`. */
type LaunchOptions = Record<string, unknown>;

/** Opens the built-in player of downloaded mixed-room lessons. */
export class OfflineRoomLauncher {
  /** The options of the latest request. */
  arg: LaunchOptions | undefined;
  mainWindow: HostWindow | undefined;

  get isOpen(): boolean {
    return this.mainWindow?.isDestroyed() === false;
  }

  /** Returns whether the room has opened. */
  async GoClassRoom(arg: LaunchOptions): Promise<boolean> {
    log.info('融合离线进教室参数', arg);
    const page = pageOfOfflineRoom(arg);
    // Without a stored lesson the player gets no page API, and the pupil could not leave it.
    if (!page || !storedLesson(arg.uid, arg.id)) {
      errorBox.badAddress();
      return false;
    }
    // While a live room loads, the home window is still visible and the pupil can ask for another lesson.
    if (EV2AppInit.enter || EV2AppInit.isClassSwitching) {
      warnOfRefusal(EV2AppInit.enter, page.path);
      return false;
    }
    this.arg = arg;
    const isWanted = EV2AppInit.presentWish();
    await closeTakenOver();
    await roomsHaveClosed();
    return isWanted() && this.open(page, arg.bizLine);
  }

  private open({ path, search }: BuiltInPage, bizLine: unknown): boolean {
    // A recorded lesson has no business containers.
    const manager = new MainWindow({ switchStage: PCStageSwitch, resetContainers: async () => {} });
    const window = manager.createBrowserWindow(mixRoomOptions(), 'offlineBwPreload');
    if (!window) return false;
    this.mainWindow = window;
    window.page.on('console', ({ message }) => feLogger('【离线 ROOM BW】', message));
    window.setFullScreen(false);
    window.once('ready-to-show', () => layOut(window));
    pageApi.get().setMainWindow(manager);
    const options = { config: { bwId: window.id }, v2MainWindow: manager };
    takeOverFromHome(window, {
      lesson: path + search,
      bizLine,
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
    return;
  }
  window.hide();
  setImmediate(() => {
    if (window.isDestroyed()) return;
    window.setBounds(host.displays.present().workArea);
    window.setResizable(false);
    window.setMovable(false);
    window.show();
    hideHome();
  });
}

export const EV2OfflineClassroomLaunch = new OfflineRoomLauncher();
