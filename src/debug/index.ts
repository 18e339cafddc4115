// The developer tool: a small window that inspects another one. It is part of every build.
import { join } from 'node:path';
import { hear, mayCall } from '@/common/application/mayCall';
import { showOwnPage } from '@/common/application/windows/ownPage';
import { pageScripts } from '@/common/application/windows/pageScripts';
import { STATIC_PATH } from '@/config/paths';
import { IpcMainHandleChannel } from '@/enum/ipc';
import { host, type HostPage, type HostWindow, type Unsubscribe } from '@/shell';
import { isMac } from '@/utils/platform';
import { print } from '@/utils/print';
import { requestsAbout } from './requests';

const SIZE = { width: 300, height: 600 };

/**
 * Filled by `openTool` alone. A request must come from one of these pages, even if `mayCall` lets
 * its sender through. The set is weak, so it does not keep the page of a closed tool in memory.
 */
const toolPages = new WeakSet<HostPage>();
/** The tool that was opened last. All open tools get answers about its target. */
let current: { tool: HostWindow; handlers: Unsubscribe[] } | undefined;

function dropCurrent(): void {
  for (const end of current?.handlers ?? []) end();
  current = undefined;
}

/**
 * An id decides alone: if no window has it, the focused one is not taken instead. Without an id,
 * and 0 counts as none, the focused window is taken, or else the sole window. With two windows and
 * no focus there is no target.
 */
function findTarget(id: unknown): HostWindow | undefined {
  if (id) return host.windows.byId(Number(id));
  const all = host.windows.all();
  return host.windows.focused() ?? (all.length === 1 ? all[0] : undefined);
}

function openTool(id?: unknown): void {
  const target = findTarget(id);
  if (!target || target.isDestroyed()) return print('))))DEBUG TOOL  打开失败((((');
  // The channel names are the same for every target, so the former tool's handlers end before
  // these names are handled again.
  dropCurrent();
  const { x, y, width } = target.bounds();
  // Puts the tool inside the target's top right corner. A target at x 100 with width 1200 gives
  // 100 + 1200 - 300 = 1000.
  const place = { x: x + width - SIZE.width, y, ...SIZE };
  const tool = host.windows.create({
    ...place,
    title: 'Debug Tools',
    resizable: true,
    page: pageScripts('debugPreload'),
  });
  toolPages.add(tool.page);
  const handlers = Object.entries(requestsAbout(target)).map(([name, answer]) =>
    host.messages.handle(`debugTool/${name}`, (sender, argument) => {
      if (!mayCall(`debugTool/${name}`, sender) || !toolPages.has(sender.page))
        throw new Error('only the developer tool may ask');
      return answer(argument);
    }),
  );
  current = { tool, handlers };

  const leaveTarget = target.once('closed', () => tool.close());
  tool.once('closed', () => {
    leaveTarget();
    // If a later tool is open, its handlers must stay.
    if (current?.tool === tool) dropCurrent();
  });
  // Comes last, so that the handlers are there before the page can send its first request.
  showOwnPage(tool, join(STATIC_PATH, 'debugTools/index.html'));
}

/** Call this once for each process. */
export async function debugInit(): Promise<void> {
  await host.app.whenReady();
  host.shortcuts.register(isMac ? 'Meta+Alt+Z' : 'Ctrl+Shift+Z', () => openTool());
  hear(IpcMainHandleChannel.EV2OpenDevTool, (_sender, id) => openTool(id));
}
