import { join } from 'node:path';
import { getMainWindow, isInClass, showMainWindow } from '@/business/BaseLaunchService/window';
import { open } from '@/common/application/windows/open';
import { hearOwnPage } from '@/common/application/windows/ownPage';
import { pageScripts } from '@/common/application/windows/pageScripts';
import { SuperWindow } from '@/common/application/windows/SuperWindow';
import { STATIC_PATH } from '@/config/paths';
import { runtimeConfig } from '@/config/runtimeConfig';
import { memoryData } from '@/data/memoryData';
import { MemoryKey } from '@/enum/storeKeys';
import { host, type HostWindow } from '@/shell';
import globalEventHub, { IAppGlobalEventEnum } from '@/lifecycle/AppEvent';
import { AppUpgradeLog as log } from '@/logger';
import { errorJson } from '@/utils/errors';

/** Is open in place of the home window until the pupil upgrades, skips the upgrade, or ends the client. */
export class UpgradeWindow {
  private window?: HostWindow;
  private isSkipped = false;
  private readonly closed = new AbortController();

  constructor(
    private readonly offer: object,
    private readonly download: (closed: AbortSignal) => void,
  ) {}

  open(): void {
    const size = { width: 760, height: 560, resizable: false, movable: false };
    const window = (this.window = SuperWindow.createBrowserWindow({ ...size, page: pageScripts('builtIn') }));
    memoryData.set(MemoryKey.isOpenAppUpgrade, 'yes');
    memoryData.set(MemoryKey.isOpenUpDateWindow, 1);
    getMainWindow()?.hide();
    // This only closes the launch window. The home window stays hidden because an upgrade is open.
    showMainWindow();

    hearOwnPage(window, {
      UPDATE_PAGE_FINISH: () => {
        globalEventHub.emit(IAppGlobalEventEnum.APP_UPDATE, { type: 'FINISH' });
        this.tell('UPDATE_DATA', this.offer);
      },
      UPDATE_DOWNING: () => this.download(this.closed.signal),
      UPDATE_SHOW_MAIN: () => this.skip(),
      UPDATE_EXIT_APP: () => window.close(),
    });
    window.on('closed', () => {
      this.closed.abort();
      if (!this.isSkipped) this.endClient();
    });
    // Without its page the window has no buttons, so the pupil could not go on.
    window.page.on('gone', () => this.skip());

    open(window.page, join(STATIC_PATH, runtimeConfig.update)).then(
      () => {
        window.show();
        window.focus();
      },
      (error: unknown) => {
        log.error('the upgrade page has not loaded', errorJson(error));
        this.skip();
      },
    );
  }

  tell(message: 'UPDATE_DATA' | 'UPDATE_PERCENT' | 'UPDATE_ERROR', ...content: unknown[]): void {
    if (this.window && !this.window.isDestroyed()) this.window.page.send(message, ...content);
  }

  private skip(): void {
    if (this.isSkipped || !this.window || this.window.isDestroyed()) return;
    this.isSkipped = true;
    globalEventHub.emit(IAppGlobalEventEnum.APP_UPDATE, { type: 'ignore' });
    memoryData.set(MemoryKey.AppUpgradeJump, 1);
    memoryData.set(MemoryKey.isOpenAppUpgrade, 'no');
    log.info('[版本更新]：跳过升级');
    showMainWindow();
    this.window.close();
  }

  /** Ends the client, which would otherwise go on running with a hidden home window. An open class may go on. */
  private endClient(): void {
    log.info('[版本更新]：用户关闭了升级窗口');
    const home = getMainWindow();
    if (home && !home.isDestroyed() && isInClass(home)) home.close();
    else host.app.quit();
  }
}
