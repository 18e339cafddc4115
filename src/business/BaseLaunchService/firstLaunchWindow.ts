// @offered: this file.
import { open } from '@/common/application/windows/open';
import { pageScripts } from '@/common/application/windows/pageScripts';
import { SuperWindow } from '@/common/application/windows/SuperWindow';
import { Tracing } from '@/common/monitor';
import { studentAppConfig } from '@/config/studentAppConfig';
import { memoryData } from '@/data/memoryData';
import { MemoryKey } from '@/enum/storeKeys';
import type { HostWindow } from '@/shell';
import { LaunchLog } from '@/logger';
import { errorJson } from '@/utils/errors';
import { openable } from './pages';

const size = { width: 960, height: 600 };

/**
 * Makes a launch window whose page may come from the web and gets the client's configuration. The client itself starts
 * with the simpler launch window of `windowFactory.ts`.
 */
export function createFirstLaunchWindow(url: string): HostWindow {
  const window = SuperWindow.createBrowserWindow({
    ...size,
    show: true,
    backgroundColor: studentAppConfig._get('appLaunchColor'),
    page: pageScripts('other'),
  });
  window.on('resize', () => {
    const [width, height] = window.contentSize();
    if (width !== size.width || height !== size.height) window.setBounds(size);
  });
  window.page.once('load-finished', () => {
    const shown = Date.now() - (memoryData.get(MemoryKey.AppReadyTime) ?? Date.now());
    Tracing.setTackingData('launchtime', shown / 1000);
    Tracing.setTackingData('launchresult', 1);
  });
  open(window.page, openable(url)).catch((error: unknown) => {
    Tracing.setTackingData('launchresult', -1);
    LaunchLog.error('启动页打开失败', errorJson(error));
  });
  return window;
}
