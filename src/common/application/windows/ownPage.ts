import { BwLog } from '@/logger';
import { host, type HostWindow } from '@/shell';
import { errorJson } from '@/utils/errors';
import { hear } from '../mayCall';
import { open } from './open';

const tools = new WeakSet<HostWindow>();

/** Returns all windows except the tools for developers and testers. */
export const pupilsWindows = (): HostWindow[] => host.windows.all().filter((window) => !tools.has(window));

/** Opens a tool. Its page draws the only close button, so the window closes if the page crashes or does not load. */
export function showOwnPage(window: HostWindow, path: string): void {
  tools.add(window);
  window.page.once('gone', () => window.close());
  open(window.page, path).catch((error: unknown) => {
    BwLog.error('the page has not loaded', path, errorJson(error));
    window.close();
  });
}

/** Listens to these messages of the window's own page until the window closes. */
export function hearOwnPage(window: HostWindow, heard: Record<string, (content: unknown) => void>): void {
  for (const [channel, act] of Object.entries(heard)) {
    const end = hear(channel, ({ page }, content) => page === window.page && act(content));
    window.on('closed', end);
  }
}
