import { studentAppConfig } from '@/config/studentAppConfig';
import { CatchStatus } from '@/enum/container';
import type { HostWindow } from '@/shell';
import { BwLog } from '@/logger';
import { FlowHookId } from '@/common/monitor';
import type { BrowserWindowController } from './BrowserWindowController';

type Reporter = Pick<BrowserWindowController, 'monitorLog' | 'performanceTrack'>;

/** Logs what happens to a plain window, and reports loads and failures to the school's monitoring. */
export function listenToWindow(reporter: Reporter, window: HostWindow, name: string): void {
  const { id, page } = window;
  const reportFailure = (text: string): void => {
    reporter.monitorLog(false, CatchStatus.EVENT, text, id);
    reporter.performanceTrack(FlowHookId.CRASHED);
  };

  window.on('show', () => BwLog.info(`窗口显示，bw name: ${name}`));
  window.on('close', () => {
    BwLog.info(`窗口关闭，bw name: ${name}`);
    if (page.toolsOpen()) page.closeTools();
  });
  window.on('responsive', () => BwLog.info(`${name} 响应成功`));
  window.on('unresponsive', () => BwLog.info(`${name} 窗口失去响应`));
  window.on('restore', () => BwLog.info(`${name} 窗口从最小化恢复`));

  page.on('script-error', (script, { message }) => {
    const text = `${name} preload error, url: ${script}`;
    BwLog.error(text, message);
    reportFailure(text);
  });
  page.on('gone', ({ reason }) => BwLog.error(`${name} 进程崩溃 \n, 崩溃原因: ${reason}`));
  page.on('plugin-crashed', (plugin, version) => BwLog.error(`${name} 插件崩溃，插件名称${plugin},插件版本${version}`));
  page.on('load-finished', () => {
    BwLog.info(`${name} 页面加载完成, url: ${page.url()}`);
    reporter.monitorLog(true, CatchStatus.EVENT, `bwId=${id} webContents加载成功_did-finish-load:${page.url()}`, id);
  });
  page.on('load-failed', ({ code, text, url, isMainFrame }) => {
    reportFailure(`bwId=${id} webContents加载失败_did-fail-load:${url}`);
    void page
      .pid()
      .catch(() => 0)
      .then((pid) =>
        BwLog.error(
          [
            `${name}加载失败, `,
            `error code: ${code}, `,
            `error description: ${text}, `,
            `validate URL: ${url}, `,
            `isMainFrame: ${isMainFrame}, `,
            `frameProcessId: ${pid}, `,
            `frameRoutingId: ${page.id}`,
          ].join('\n'),
        ),
      );
  });
  page.setUserAgent(studentAppConfig._getUserAgent());
}
