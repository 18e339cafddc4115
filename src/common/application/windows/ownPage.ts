import { BwLog } from '@/logger';
import { host, type HostWindow } from '@/shell';
import { errorJson } from '@/utils/errors';
import { open } from './open';

/** The page draws the window's only cross: when it does not load, or crashes, the window goes. */
export function showOwnPage(window: HostWindow, path: string): void {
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
