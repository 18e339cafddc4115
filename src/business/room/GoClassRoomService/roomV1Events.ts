// What happens in the window of a first-generation room, and what the client adds to its page after each load.
import { recordCrash } from '@/common/application/windows/crashRecord';
import { USUAL_SIZE } from '@/common/application/windows/windowDefaults';
import { runtimeConfig } from '@/config/runtimeConfig';
import { localData } from '@/data/localData';
import { memoryData } from '@/data/memoryData';
import { CR_TYPE, VERSION } from '@/enum/crash';
import { MemoryKey } from '@/enum/storeKeys';
import type { HostPage, HostWindow } from '@/shell';
import globalEventHub, { IAppGlobalEventEnum } from '@/lifecycle/AppEvent';
import { GoClassRoomLog as log } from '@/logger';
import { errorJson } from '@/utils/errors';

/** How many crashes of plug-ins the client answers with a reload of the page in one run. */
const MOST_RELOADS = 2;
/** When the page reports the end of its full screen, the window still needs this time to change back. */
const SETTLE_MS = 50;

/** Performance reports contain the latest incident. */
const noteIncident = (text: string): void => memoryData.set(MemoryKey.apmEe, text);

export function fillScreen(window: HostWindow): void {
  const noteSize = (): void => {
    if (window.isMaximized() && !window.isFullScreen()) memoryData.set('getsize', window.contentSize());
  };
  window.setResizable(true);
  window.maximize();
  memoryData.set('isMax', 'true');
  noteSize();
  // A hidden window gets its size only when it is shown.
  window.on('resize', noteSize);
  window.setResizable(false);
}

export function listenToRoomV1(window: HostWindow, address: string): void {
  const { page } = window;
  const setTitle = (): void => window.setTitle(runtimeConfig.appTitle);
  // A size of nothing gives the smallest size allowed. A maximised window takes it as soon as it is made small.
  const resetSize = (): void => window.setBounds({ width: 0, height: 0 });

  window.on('focus', resetSize);
  window.on('restore', () => {
    log.info('最小化恢复');
    resetSize();
  });
  window.on('unresponsive', () => noteIncident('教室-界面卡死的时候触发事件'));
  window.on('responsive', () => noteIncident('教室-界面恢复卡死的时候触发'));
  for (const event of ['maximize', 'unmaximize', 'resize'] as const) window.on(event, () => log.info(`教室-${event}`));

  page.on('enter-fullscreen', () => log.info('教室-enter-fullscreen'));
  page.on('leave-fullscreen', () => {
    log.info('教室-leave-fullscreen');
    setTimeout(() => afterFullScreen(window), SETTLE_MS);
  });
  page.on('gone', ({ reason }) => {
    noteIncident(`教室-webContents渲染进程崩溃 ${page.url()}`);
    recordCrash({ cr: CR_TYPE.BW, elename: 'mathenglish', elereason: reason }, VERSION.old);
  });
  page.on('plugin-crashed', (name, version) => pluginCrashed(page, name, version));
  page.on('load-stopped', setTitle);
  page.on('load-finished', () => {
    globalEventHub.emit(IAppGlobalEventEnum.APP_CLASS_ENTERED, {});
    setTitle();
    const styles = address.indexOf('math-live/live-room') > 0 ? [flatStyle, dragStyle] : [dragStyle];
    Promise.all([...styles.map((style) => page.insertStyle(style)), page.run(fullScreenButtons)]).catch(
      (error: unknown) => log.error('教室-页面注入失败', errorJson(error)),
    );
  });
}

function afterFullScreen(window: HostWindow): void {
  if (window.isDestroyed()) return;
  if (memoryData.get('isMax') !== 'true') {
    window.setBounds(USUAL_SIZE);
    window.center();
    return;
  }
  const size = memoryData.get('getsize') as [width: number, height: number] | undefined;
  window.maximize();
  if (size) window.setBounds({ width: size[0], height: size[1] });
  else log.error('尺寸获取出错，不操作');
}

function pluginCrashed(page: HostPage, name: string, version: string): void {
  noteIncident(`教室-webContents插件崩溃 ${name} ${version}`);
  const earlier = Number(localData.get('pluginCrashNmu')) || 0;
  log.info('pluginCrashNmu', earlier);
  localData.set('pluginCrashNmu', earlier + 1);
  localData.set('isCrash', 1);
  recordCrash({ cr: CR_TYPE.BWPLUGIN, elename: name }, VERSION.old);
  if (earlier < MOST_RELOADS) page.reload();
  else log.error('教室-webContents插件崩溃了，已经超过了2次不在走兜底方案');
}

const flatStyle = '* { z-index: 0; }';

/** The window can be dragged by the lesson's name, but not by the header around it. */
const dragStyle = `
.lesson-name { app-region: drag; }
.win-header, .header-bg, .header .left, header .left, .win-header .operate-item, .win-header .left,
#playerToolTopbar .lesson-name { app-region: no-drag; }`;

/**
 * Makes the page's own full-screen buttons work. The window follows its page into full screen by itself. Any change of
 * its place or state on the way would end the full screen. Pages of other hosts cannot reach their window.
 */
const fullScreenButtons = `(() => {
  const own = window.KCefClient?.currentWindow;
  if (!own) return;
  const toggle = async () => {
    if (!document.fullscreenElement) {
      await document.documentElement.requestFullscreen();
      own.setResizable(true);
      return;
    }
    await document.exitFullscreen();
    own.setFullScreen(false);
    own.setResizable(false);
    own.center();
    own.focus();
  };
  for (const selector of ['.tovrel-enlarge', '.full-screen', '#playerFullScreenBtn']) {
    document.querySelector(selector)?.addEventListener('click', () => toggle().catch(console.error), true);
  }
})()`;
