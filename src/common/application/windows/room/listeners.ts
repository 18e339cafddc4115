/*
 * Attaches handlers to a room window and its page that turn their events into log lines,
 * monitoring entries and crash records. One call does all the wiring, and the window's id is read
 * once and put into the texts. Ordinary progress is mostly just logged, while failed loads,
 * crashes and hangs go to the room's `monitorLog` as errors.
 */
import { runtimeConfig } from '@/config/runtimeConfig';
import { CatchStatus } from '@/enum/container';
import { CR_TYPE } from '@/enum/crash';
import type { HostWindow } from '@/shell';
import { BwLog } from '@/logger';
import { errorJson } from '@/utils/errors';
import { FlowHookId } from '@/common/monitor';
import { recordCrash } from '../crashRecord';
import type MainWindow from './MainWindowManager';

/**
 * Only these two methods are needed, so a caller can pass any object that has them.
 */
type Reporter = Pick<MainWindow, 'monitorLog' | 'performanceTrack'>;

/**
 * Covers the process this code runs in, not that of the page. The figures are microseconds added
 * up since its start: `{"user":120000,"system":30000}` means 0.12 s and 0.03 s.
 */
const cpuUsage = (): string => JSON.stringify(process.cpuUsage());

/** Logs what happens to a room window, and reports loads, failures and crashes to the school's monitoring. */
export function listenToRoomWindow(room: Reporter, window: HostWindow): void {
  const { id, page } = window;
  const head = `bwId:${id}`;

  // Sets the title at the first document only, while the handler below logs each one.
  page.once('dom-ready', () => window.setTitle(runtimeConfig.appTitle));
  page.on('dom-ready', () => BwLog.info(`BW页面DomReady_${head} url:${page.url()}`));
  page.on('script-error', (_script, { message }) => BwLog.info(`BW_ON_PRELOAD_ERROR  url:${page.url()}`, message));
  page.on('load-started', () => {
    // The script runs as soon as the page has loaded, so that every page of the room knows the id of its window.
    page.run(`window.bwId=${id}`).catch((error: unknown) => BwLog.debug(`bwId ${id}: ${errorJson(error)}`));
    BwLog.info(`BW页面开始加载_${head}  url:${page.url()}`);
  });
  page.on('load-finished', () => {
    BwLog.info(`BW页面加载完成_${head}  url:${page.url()}`);
    // No window is passed on, so the entry takes its id and address from the room's
    // `currentWindow`. The room must hold its window by the time a page has loaded.
    room.monitorLog(true, CatchStatus.EVENT, `bwId=${id} webContents加载成功_did-finish-load:${page.url()}`);
  });
  page.on('load-failed', () => {
    room.monitorLog(false, CatchStatus.EVENT, `bwId=${id} webContents加载失败_did-fail-load:${page.url()}`);
    room.performanceTrack(FlowHookId.CRASHED);
  });
  page.on('gone', ({ reason }) => {
    room.monitorLog(false, CatchStatus.EVENT, `bwId=${id} webContents渲染进程崩溃_crashed:${page.url()}`);
    recordCrash({ cr: CR_TYPE.BW, elename: 'room-container', elereason: reason });
  });
  page.on('plugin-crashed', (name, version) => {
    const text = `BWwebContents插件崩溃_${head},name:${name},version:${version}`;
    BwLog.info(text);
    room.monitorLog(false, CatchStatus.EVENT, `webContents插件崩溃_plugin-crashed:${text}`);
    room.performanceTrack(FlowHookId.CRASHED);
    recordCrash({ cr: CR_TYPE.BWPLUGIN, elename: name });
  });

  window.on('show', () => BwLog.info(`BW页面展示_${head},URL:${page.url()},Agent:${page.userAgent()}`));
  window.on('responsive', () => BwLog.info(`BW页面响应成功_${head},responsive:${cpuUsage()}`));
  window.on('unresponsive', () =>
    room.monitorLog(false, CatchStatus.EVENT, `BW页面失去响应_${head},unresponsive:${cpuUsage()}`),
  );
  window.on('restore', () => BwLog.info(`BW页面Restore_${head}`));
  window.on('close', () => {
    if (page.toolsOpen()) page.closeTools();
  });
  // Uses just the text built at the start, because the window and its page are gone by now.
  window.on('closed', () => BwLog.info(`BW页面关闭结束_${head}`));
}
