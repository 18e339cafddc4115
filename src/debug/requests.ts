/*
 * Answers the tool's questions about one target window and carries out its commands.
 * `requestsAbout` binds a table of functions to that window, and `openTool` registers each entry
 * as a channel. The window's views are looked up anew for each request, so views that come and go
 * need no new table. Ids sent out by `getNowBV` come back as the argument of `ToggleBV`.
 */
import { BrowserViewManager } from '@/common/application/windows/views/BrowserViewManager';
import { APP_EXE_PATH, APP_LOG_PATH } from '@/config/paths';
import { RUNTIME_FILE } from '@/config/runtimeFile';
import { host, type HostPage, type HostWindow } from '@/shell';

const TRACE_MS = 6000;

const describe = async (page: HostPage) => ({ id: page.id, pid: await page.pid(), url: page.url() });

const describeView = async (page: HostPage) => ({
  ...(await describe(page)),
  name: BrowserViewManager.getBrowserViewAliasById(page.id) ?? '',
});

/**
 * Without a page, as when a view has gone since it was listed, nothing happens and the answer is
 * still true.
 */
function toggleTools(page?: HostPage): true {
  if (page?.toolsOpen()) page.closeTools();
  else page?.openTools();
  return true;
}

/** What the tool can open, by the names that its page sends. */
const openers = {
  log: () => host.system.showInFolder(APP_LOG_PATH),
  config: () => host.system.showInFolder(APP_EXE_PATH),
  runtime: () => host.system.openPath(RUNTIME_FILE),
};
export type Openable = keyof typeof openers;

/**
 * The opener's result is not awaited, so true does not tell whether anything was opened.
 */
function openPath(name: unknown): true {
  void openers[name as Openable]?.();
  return true;
}

/** The requests of the tool's page. Each has the channel "debugTool/" and its name. */
export function requestsAbout(target: HostWindow): Record<string, (argument: unknown) => unknown> {
  const views = (): HostPage[] => target.views().map(({ page }) => page);
  return {
    // One view whose description fails makes the whole list empty, because `Promise.all` rejects
    // as a whole.
    getNowBV: () => Promise.all(views().map(describeView)).catch(() => []),
    getNowBW: async () => ({ ...(await describe(target.page)), title: target.page.title() }),
    ToggleNowWin: () => toggleTools(target.page),
    // The comparison is strict: an id sent back as the text "3" does not match the number 3.
    ToggleBV: (id) => toggleTools(views().find((page) => page.id === id)),
    // The client has no such windows.
    openDemoCaseWindow: () => undefined,
    openSignalWindow: () => undefined,
    startTrace: () => host.trace(TRACE_MS),
    openPath,
  };
}
