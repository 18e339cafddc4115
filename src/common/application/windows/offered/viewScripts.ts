// Scripts for the pages of a room's views. @offered: other modules run them with `executeJavaScript`.
import { IpcChannelEventName, TargetName } from '@/enum/ipc';

/**
 * Gives a page with the page bridge the function that this calls. Only views that name their parent in their address
 * have it from the start. The actions go to the room's view, which answers them.
 */
export const pluginActionRelay = `window.h5PluginAction ??= (action, params, callback) =>
  ZI2Dodeve.invokeMethod.callH5PluginAction(action, params, callback);`;

const REPORT_MS = 2000;

/** Tells the main process again and again how much memory the page's scripts take. */
export const heapReport = `setInterval(() => {
  const { usedJSHeapSize, totalJSHeapSize, jsHeapSizeLimit } = performance.memory;
  const heap = { containerId: ZI2Dodeve.__containerId__, usedJSHeapSize, totalJSHeapSize, jsHeapSizeLimit };
  ZI2Dodeve.invokeEmitOn.emit('${IpcChannelEventName.DEVPREFLOG}', heap, '${TargetName.MAINPROCESS}');
}, ${REPORT_MS});`;
