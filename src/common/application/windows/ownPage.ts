import { host, type HostWindow } from '@/shell';

/** Hears these messages while the window is open, and from its own page alone. */
export function hearOwnPage(window: HostWindow, heard: Record<string, (content: unknown) => void>): void {
  for (const [channel, act] of Object.entries(heard)) {
    const end = host.messages.on(channel, ({ page }, content) => page === window.page && act(content));
    window.on('closed', end);
  }
}
