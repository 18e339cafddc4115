import { homeStorage } from '@/business/BaseLaunchService/homeStorage';
import { getMainWindow } from '@/business/BaseLaunchService/window';
import { dragStyle, notMovable } from '@/business/BaseLaunchService/inPage';
import { tellHomeOfExit } from '@/business/room/app-flow-entry';
import { hideLayer, showLayer } from '@/common/application/pageTools/eyeProtection';
import { USUAL_SIZE } from '@/common/application/windows/windowDefaults';
import { APP_GLOBAL_EVENTS } from '@/config/businessConfig';
import { memoryData } from '@/data/memoryData';
import { MemoryKey } from '@/enum/storeKeys';
import { host, type Size } from '@/shell';
import { IpcLog } from '@/logger';
import { eventHub } from '@/utils/events';
import { isObject } from '@/utils/kinds';
import { sleep } from '@/utils/timer';
import type { HandlersV1 } from '../types';
import { getListenerWindow } from '../commonMethods';

/** How long listeners to the quit event have before the client ends. */
const QUIT_AFTER_MS = 200;

/** Reads a size that a page sends as a record or as JSON. Missing values come from the defaults. */
function sizeOf(value: unknown, defaults: Size): Size {
  const size: unknown = typeof value === 'string' ? JSON.parse(value) : value;
  const { width, height } = isObject(size) ? size : {};
  return { width: Number(width) || defaults.width, height: Number(height) || defaults.height };
}

const layer = { id: 'EyeproModeDom', styleId: 'exeStyle' };

/** Takes red, green and blue as the page sends them. Values that are not numbers count as 0. */
const showEyeLayer = (colours: readonly unknown[]): string =>
  showLayer(layer, colours.map((colour) => Number(colour) || 0).join(','));

const hideEyeLayer = hideLayer(layer);

export const windowHandlers = {
  Max(event, [fromid]) {
    const window = getListenerWindow(event, fromid);
    window.setResizable(true);
    window.setMaximumSize(0, 0);
    // All windows share this flag: any of them undoes the last change.
    const isFullScreen = memoryData.get('isMax') !== 'true';
    memoryData.set('isMax', String(isFullScreen));
    if (isFullScreen) {
      window.maximize();
      window.setResizable(false);
    } else {
      window.unmaximize();
      window.setBounds(USUAL_SIZE);
    }
    window.setMovable(!isFullScreen);
    void window.page.insertStyle(isFullScreen ? notMovable : dragStyle).catch(() => undefined);
    event.reply('RetMax', { errNo: 0, errMsg: '', isFullScreen });
    window.setResizable(false);
    window.center();
  },

  Mini(event, [fromid]) {
    event.reply('RetMini', { errNo: 0, errMsg: '' });
    getListenerWindow(event, fromid).minimize();
  },

  SetMaxSize(event, [fromid, [size]]) {
    const { width, height } = sizeOf(size, { width: 900, height: 680 });
    getListenerWindow(event, fromid).setMaximumSize(width, height);
  },

  SetMinSize(event, [fromid, [size]]) {
    const { width, height } = sizeOf(size, USUAL_SIZE);
    getListenerWindow(event, fromid).setMinimumSize(width, height);
  },

  onDragAreaMouse: () => IpcLog.info('v1', 'onDragAreaMouse'),

  setBrowserWindowResetZoom() {
    IpcLog.info('v1', 'setBrowserWindowResetZoom');
    getMainWindow()?.page.setZoom(1);
  },

  IsSupportEyepro: (event) => event.reply('RetIsSupportEyepro', { IsSupport: true, EyeState: true }),

  async EyeproMode(event, [fromid, [on, , ...colours]]) {
    const { page } = getListenerWindow(event, fromid);
    await page.run(on === 1 ? showEyeLayer(colours.slice(0, 3)) : hideEyeLayer);
  },

  ErrorExit: (event, [fromid]) => getListenerWindow(event, fromid).close(),

  VideoShowExit(event, [fromid, args]) {
    const window = getListenerWindow(event, fromid);
    window.close();
    const home = getMainWindow();
    if (home && memoryData.get(MemoryKey.isOnline) === 'online') void homeStorage.save(home.page);
    void tellHomeOfExit([fromid, args], window);
  },

  async ExitStudentInfo() {
    const home = getMainWindow();
    const isSaved = home && homeStorage.save(home.page);
    eventHub.emit(APP_GLOBAL_EVENTS.APP_QUIT, true);
    await Promise.all([isSaved, sleep(QUIT_AFTER_MS)]);
    host.app.quit();
  },
} satisfies Partial<HandlersV1>;
