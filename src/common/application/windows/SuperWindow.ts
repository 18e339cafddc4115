import { statlog } from '@/common/network/statlog';
import { studentAppConfig } from '@/config/studentAppConfig';
import { memoryData } from '@/data/memoryData';
import { host, type HostWindow, type WindowOptions } from '@/shell';
import { BwLog, feLogger } from '@/logger';
import { errorJson } from '@/utils/errors';
import { isOn } from '../flags';
import { pageApi } from '../pageApi';
import { pageScripts } from './pageScripts';
import { windowDefaults } from './windowDefaults';

/** Makes the windows whose pages speak the first generation of the page API. */
export class SuperWindow {
  static readonly eleWindowList = new Map<number, HostWindow>();

  /** The caller loads and shows the window. If the caller gives page settings, they replace all of the default ones. */
  static createBrowserWindow(options: WindowOptions = {}): HostWindow {
    const window = host.windows.create({
      ...windowDefaults(options.width, options.height),
      ...options,
      page: options.page ?? pageScripts('index'),
    });
    this.initSuperWin(window);
    if (!options.page) window.page.on('load-failed', () => pageApi.get().loadFailed(window));
    window.page.on('console', ({ message }) => feLogger('【课前页 BW】', message));
    window.page.setUserAgent(studentAppConfig._getUserAgent());
    return window;
  }

  static initSuperWin(window: HostWindow): void {
    const { id, page } = window;
    this.eleWindowList.set(id, window);
    if (isOn(studentAppConfig._get('opendev'))) page.openTools();

    // Pages send the id of their window with their calls. During a load the script waits until the page has loaded.
    const tellId = (): void => {
      page.run(`window.ele_winId=${id}`).catch((error: unknown) => BwLog.debug(`ele_winId ${id}: ${errorJson(error)}`));
    };
    tellId();
    let firstLoaded = false;
    page.on('dom-ready', () => (firstLoaded = true));
    page.on('load-started', () => {
      if (firstLoaded) tellId();
    });

    // A double click on the page's header changes the size too, not only the page's button.
    for (const event of ['maximize', 'unmaximize'] as const) window.on(event, () => this.tellMaximum(window));
    window.on('closed', () => this.eleWindowList.delete(id));
    window.on('unresponsive', () => {
      void statlog({ name: 'OV_E50_25_1', paid: Number(studentAppConfig._getUid()) || 0 });
    });
  }

  private static tellMaximum(window: HostWindow): void {
    const isFullScreen = window.isMaximized();
    // The page's button has sent its own request, and the page already has the reply.
    if ((memoryData.get('isMax') === 'true') === isFullScreen) return;
    memoryData.set('isMax', String(isFullScreen));
    window.page.send('RetMax', { errNo: 0, errMsg: '', isFullScreen, fromid: window.id });
  }

  /** @offered */
  static getListenerWindow(id: number): HostWindow | undefined {
    return host.windows.byId(id);
  }
}
