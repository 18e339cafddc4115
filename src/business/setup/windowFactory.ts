import { join } from 'node:path';
import { timePhase } from '@/common/application/marks';
import { BrowserWindowController } from '@/common/application/windows/BrowserWindowController';
import { showOwnPage } from '@/common/application/windows/ownPage';
import { pageScripts } from '@/common/application/windows/pageScripts';
import { Tracing } from '@/common/monitor';
import { APP_CONFIG } from '@/config/businessConfig';
import { STATIC_PATH } from '@/config/paths';
import { studentAppConfig } from '@/config/studentAppConfig';
import { memoryData } from '@/data/memoryData';
import { MemoryKey } from '@/enum/storeKeys';
import type { HostWindow } from '@/shell';
import { LaunchLog } from '@/logger';

const icon = APP_CONFIG.windowIcon;

/** Makes the simple windows and keeps the last one of each kind, even after it has closed. */
export class globalBwController {
  static readonly bw = BrowserWindowController.getInstance();
  static launchBw: HostWindow | undefined;
  static beforeClassBw: HostWindow | undefined;
  static inClassBw: HostWindow | undefined;
  static crashDataBw: HostWindow | undefined;

  /** Makes the window that is shown during the start. The caller loads its page. */
  static createLaunch(): HostWindow {
    const loaded = timePhase('启动页加载');
    const window = this.bw._create({
      width: 960,
      height: 600,
      ...APP_CONFIG.launchWindowSize,
      show: true,
      resizable: false,
      movable: false,
      skipTaskbar: true,
      title: APP_CONFIG.windowTitle,
      icon,
      backgroundColor: studentAppConfig._get('appLaunchColor'),
    });
    this.launchBw = window;
    this.bw._listener(window.id, 'launch');
    window.page.once('load-finished', () => {
      loaded();
      const shown = Date.now() - (memoryData.get(MemoryKey.AppReadyTime) ?? Date.now());
      memoryData.set(MemoryKey.Time_LaunchShow, shown);
      Tracing.setTackingData('launchtime', shown / 1000);
      Tracing.setTackingData('launchresult', 1);
      LaunchLog.info(`启动页打开时长：${shown / 1000}秒`);
    });
    return window;
  }

  /** @offered */
  static createBeforeClassBw(): HostWindow {
    const window = this.bw._create(
      { show: false, resizable: false, movable: true, title: APP_CONFIG.windowTitle, icon },
      pageScripts('index'),
    );
    this.beforeClassBw = window;
    this.bw._listener(window.id, 'beforeClass');
    return window;
  }

  /** @offered */
  static createInClassBw(): void {
    this.inClassBw = this.bw._create();
    this.bw._listener(this.inClassBw.id, 'mixRoom');
  }

  /** The page of this window sends its messages directly to the main process. */
  static createCrashDataBw(): HostWindow {
    // This comes first, because it fails if the runtime file names no page. That must not leave an empty window.
    const page = join(STATIC_PATH, studentAppConfig._get('crashData'));
    const window = this.bw._create(
      {
        width: 760,
        height: 560,
        show: true,
        resizable: true,
        movable: true,
        title: 'PC学生端crash日志查看',
        icon,
      },
      pageScripts('builtIn'),
    );
    this.crashDataBw = window;
    showOwnPage(window, page);
    window.setIcon(icon);
    this.bw._max(window.id);
    this.bw._listener(window.id, 'crashData');
    return window;
  }
}
