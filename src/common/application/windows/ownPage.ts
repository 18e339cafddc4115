import { BwLog } from '@/logger';
import { host, type HostWindow } from '@/shell';
import { errorJson } from '@/utils/errors';
import { open } from './open';

const tools = new WeakSet<HostWindow>();

/** All windows but the tools for developers and testers, which count for nothing in what a pupil does. */
export const pupilsWindows = (): HostWindow[] => host.windows.all().filter((window) => !tools.has(window));

/** Opens a tool. The page draws the window's only cross: when it does not load, or crashes, the window goes. */
export function showOwnPage(window: HostWindow, path: string): void {
  tools.add(window);
  window.page.once('gone', () => window.close());
  open(window.page, path).catch((error: unknown) => {
    BwLog.error('the page has not loaded', path, errorJson(error));
    window.close();
  });
}

/** Hears these messages while the window is open, and from its own page alone. */
export function hearOwnPage(window: HostWindow, heard: Record<string, (content: unknown) => void>): void {
  for (const [channel, act] of Object.entries(heard)) {
    const end = host.messages.on(channel, ({ page }, content) => page === window.page && act(content));
    window.on('closed', end);
  }
}
