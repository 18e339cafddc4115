import { mark, pointName } from '@/common/application/marks';
import { studentAppConfig } from '@/config/studentAppConfig';
import { Tracing, UpLoad, v2MonitorManage } from '@/common/monitor';
import { PC_STAGE_ENUM } from '@/config/businessConfig';
import { memoryData } from '@/data/memoryData';
import { debugInit } from '@/debug';
import { CR_TYPE, CRASH_TYPE } from '@/enum/crash';
import { MemoryKey } from '@/enum/storeKeys';
import { host, type HostWindow } from '@/shell';
import globalEventHub, { IAppGlobalEventEnum } from '@/lifecycle/AppEvent';
import { BeforeClassLog } from '@/logger';
import { errorJson } from '@/utils/errors';
import { EventName, EventRegister } from '@/utils/events';
import { isMac } from '@/utils/platform';
import { EV2AppInit } from '../room/baseRoomController/EV2AppInit';
import { PCStageSwitch } from '../room/stage';
import { handleScript, networkScript, notMovable } from './inPage';
import { loadAfterCrash } from './lostPage';
import { isStarting, showOnceFilled } from './window';

/** Listens to the events of the home window and its page. */
export function mainWindowEvents(window: HostWindow): void {
  const { page } = window;
  const log = (text: string) => () => BeforeClassLog.info(`[课前页]：${text}`);
  const setTitle = (): void => window.setTitle(studentAppConfig._get('appTitle'));

  /** True if the window is maximised only because its page has been in full screen. */
  let isLeftLarge = false;
  // The window cannot become smaller than its first size, so the size 0 restores that one.
  const resetSize = (): void => {
    if (isMac || window.isFullScreen()) return;
    if (isLeftLarge) window.unmaximize();
    isLeftLarge = false;
    window.setBounds({ width: 0, height: 0 });
  };

  page.on('enter-fullscreen', () =>
    soon(window, () => {
      isLeftLarge ||= !window.isMaximized();
      window.setResizable(true);
      window.setFullScreen(true);
      window.maximize();
    }),
  );
  page.on('leave-fullscreen', () =>
    soon(window, () => {
      window.setFullScreen(false);
      window.setResizable(false);
    }),
  );
  page.on('load-stopped', setTitle);
  page.on('load-failed', (failure) => {
    Tracing.setTackingData('beforeclassresult', -1);
    BeforeClassLog.error('[课前页]：页面加载失败', failure);
  });
  page.on('dom-ready', () => {
    mark(pointName.beforeClassDomReady);
    once('IS_BeforeClassReady', 'open', BeforeClassReady);
  });
  page.on('navigated', (url) => BeforeClassLog.info('[课前页]：页面跳转', url));
  page.on('load-finished', () => {
    once('IS_BeforeClassFinishLoad', 'yes', () => firstLoaded(window));
    setTitle();
    if (window.isMaximized()) tellOfMaximum(window);
    runInPage(window, networkScript, '[课前页]：网络监听注入失败');
  });
  page.on('gone', (details) => {
    BeforeClassLog.error('[课前页]：页面进程崩溃', page.url(), details);
    memoryData.set('isReload', 1);
    reportCrash({ cr: CR_TYPE.BW, elename: 'new-front-win-client', elereason: details.reason });
    loadAfterCrash(window);
  });
  page.on('plugin-crashed', (name, version) => {
    BeforeClassLog.error('[课前页]：插件崩溃', name, version);
    reportCrash({ cr: CR_TYPE.BWPLUGIN, elename: name });
  });

  window.on('close', () => {
    log('窗口关闭')();
    // The pupil wants to leave. Without `quit`, a class that is being entered would still open, and the client would go
    // on running as long as a tool window is open. During the start the task bar already lists the home window, and if
    // the pupil closes it there, nothing else would ever close the launch window.
    if (window.isVisible() || isStarting()) window.once('closed', () => host.app.quit());
  });
  window.on('unresponsive', log('窗口失去响应'));
  window.on('responsive', log('窗口恢复响应'));
  window.on('focus', () => {
    page.setZoom(1);
    resetSize();
  });
  window.on('restore', () => {
    log('窗口从最小化恢复')();
    resetSize();
  });
}

/** Pages begin as if their window were not maximised. This sends them the reply that otherwise follows their button. */
function tellOfMaximum({ page, id }: HostWindow): void {
  page.send('RetMax', { errNo: 0, errMsg: '', isFullScreen: true, fromid: id });
  void page.insertStyle(notMovable).catch(() => undefined);
}

const reportCrash = (fields: Record<string, unknown>): void =>
  UpLoad.startDetection({ loop: -1, extendData: { ...fields, eletype: CRASH_TYPE.BEFORE_CLASS } });

/** Does the work a little later, because the browser reports full screen before the change has finished. */
const soon = (window: HostWindow, work: () => void): void =>
  void setTimeout(() => {
    if (!window.isDestroyed()) work();
  }, 100);

/** Does work that belongs to the start only once. Later loads and other home windows of this run do not repeat it. */
function once(flag: string, done: string, work: () => void): void {
  if (memoryData.get(flag) === done) return;
  memoryData.set(flag, done);
  work();
}

/** Called when the document of the home page has loaded. Prepares everything that classes need. */
export function BeforeClassReady(_isLogin?: boolean): void {
  void debugInit();
  void PCStageSwitch(PC_STAGE_ENUM.LAUNCH_PAGE);
  EV2AppInit.setup();
  v2MonitorManage.init();
}

function firstLoaded(window: HostWindow): void {
  globalEventHub.emit(IAppGlobalEventEnum.APP_INDEXED_LAUNCHED, {});
  const shown = Date.now() - (memoryData.get(MemoryKey.AppReadyTime) ?? Date.now());
  memoryData.set(MemoryKey.Time_MainShow, shown);
  Tracing.setTackingData('beforeclasstime', shown / 1000);
  Tracing.setTackingData('beforeclassresult', 1);
  BeforeClassLog.info(`[课前页]页面打开时长：${shown / 1000}秒`);
  void showOnceFilled();
  EventRegister.EmitEvent(EventName.MainWindowReady);
  SetHwnd(window);
  NoticeCheckAppUpgrade(window);
}

/** Gives the window's handle to the page's plug-ins, which draw into the window. */
export function SetHwnd(window: HostWindow): void {
  const hwnd = window.nativeHandle().readInt32LE();
  runInPage(window, handleScript(hwnd, studentAppConfig._get('appVersion')), '[课前页]句柄注入出错');
}

/** Sends the facts about the machine to the home page, which then looks for an upgrade. */
export function NoticeCheckAppUpgrade(window: HostWindow): void {
  const facts = { ...memoryData.get(MemoryKey.KRV_SYS_INFO), fromid: window.id };
  BeforeClassLog.info('[课前页]：通知课前检查APP升级');
  setTimeout(() => window.page.send('SystemInfo', facts), 1000);
}

function runInPage({ page }: HostWindow, script: string, failure: string): void {
  page.run(script).catch((error: unknown) => BeforeClassLog.error(failure, errorJson(error)));
}
