/*
 * Resizes, measures, dims and captures the window of the open room when a page asks. Work inside
 * inRoom may throw freely, because the wrapper turns errors into failure answers. The handlers
 * below it call openRoom themselves, so there a missing room rejects the page's call instead.
 * windowOf adds the condition that the window still exists.
 */
import { dragStyle, notMovable } from '@/business/BaseLaunchService/inPage';
import { getScreenShot } from '@/common/application/pageTools/screenshot';
import { USUAL_SIZE } from '@/common/application/windows/windowDefaults';
import { localData } from '@/data/localData';
import { memoryData } from '@/data/memoryData';
import { ContainerFlag } from '@/enum/container';
import { LocalDataKey } from '@/enum/storeKeys';
import { IpcLog } from '@/logger';
import { inRoom, openRoom, standard, success, windowOf } from '../reply';
import type { HandlersV2 } from '../types';

/** What can be done to the room window itself. */
export const roomWindowHandlers = {
  ...inRoom({
    // Toggles between maximized and usual size. isSmaller is read before anything changes and
    // tells where this call leads: for a maximized window it is true, so IS_MAX is stored as
    // "false", the window shrinks to USUAL_SIZE and becomes movable.
    EV2Max(room) {
      const window = windowOf(room);
      // Resizing is allowed only while this method changes the size, and is locked again near the
      // end.
      window.setResizable(true);
      window.setMaximumSize(0, 0);
      const isSmaller = window.isMaximized();
      localData.set(LocalDataKey.IS_MAX, String(!isSmaller));
      if (isSmaller) {
        window.unmaximize();
        // The minimum may have been larger than this size.
        window.setMinimumSize(USUAL_SIZE.width, USUAL_SIZE.height);
        window.setBounds(USUAL_SIZE);
      } else {
        window.maximize();
        // A remembered size, width first, replaces the bounds that maximize() gave: [1600, 860]
        // sets width 1600 and height 860. Without one, the window stays as maximize() left it.
        const size = memoryData.get('getsize') as [width: number, height: number] | undefined;
        if (size) window.setBounds({ width: size[0], height: size[1] });
        else IpcLog.info('最大化获取尺寸出错，不操作');
      }
      window.setMovable(isSmaller);
      // The style is not waited for, and a failure to insert it does not affect the answer.
      void window.page.insertStyle(isSmaller ? dragStyle : notMovable).catch(() => undefined);
      window.setResizable(false);
      window.center();
      return { data: { isFullScreen: window.isMaximized() } };
    },
    EV2Mini: (room) => windowOf(room).minimize(),
    EV2SetBrowserViewResetZoom: (room) => room.setBrowserViewResetZoom(),
  }),

  ...standard({
    EV2IsSupportEyepro: () => ({ data: { IsSupport: true, EyeState: true } }),
    /** Containers make their views themselves. */
    EV2CreateCourseBV: () => {},
  }),

  // If no room is open, the page's call fails.
  EV2IsMax: (_event, room, ids) => ({
    ...success('EV2IsMax', ids),
    isMax: windowOf(openRoom(room)).isMaximized(),
  }),
  EV2GetContentSize: (_event, room, ids) => ({
    ...success('EV2GetContentSize', ids),
    data: openRoom(room).getContentSize(),
  }),
  EV2EyeproMode(_event, room, options) {
    // The result is dropped, so the success below does not confirm that the mode has changed.
    void openRoom(room).eyeMode(options);
    return success('EV2EyeproMode', options);
  },

  async EV2ScreenShot(_event, room, options) {
    const { containerType, containerId: id, containerName: name } = options;
    const { currentWindow, browserViewManager } = openRoom(room);
    // For the window itself, id and name are ignored. Any other container type is looked up among
    // the views, and a room without a view manager ends in the error below.
    const target =
      containerType === ContainerFlag.BW ? currentWindow : browserViewManager?.getBrowserView({ id, name });
    if (!target) throw new Error('no such view');
    const { filePath, bufferData } = await getScreenShot(target, options);
    // Failures throw, so 0 is the only value isScreenShotSuccess takes here. The base64 text
    // repeats the bytes of bufferData.
    return { filePath, bufferData, isScreenShotSuccess: 0, base64: bufferData.toString('base64') };
  },
} satisfies Partial<HandlersV2>;
