import { mkdirSync, writeFileSync } from 'node:fs';
import { readdir, readFile } from 'node:fs/promises';
import { delimiter, join } from 'node:path';
import { removeFile } from '../system/disk';
import { startMenu } from '../system/registration';
import type { HostApp } from '../types';

/** The last argument names the menu entry. By then the same file lies on the desktop, too. */
const NO_ENTRY = `#!/bin/sh
for entry; do :; done
rm -f "$(xdg-user-dir DESKTOP 2>/dev/null || echo "$HOME/Desktop")/$(basename "$entry")"
`;

/**
 * The browser makes a desktop icon and a menu entry for the installed app, and both would start a browser without the
 * client. On Linux it runs tools of the system for that. These scripts take the place of those tools.
 */
export function withoutIcons(profile: string): NodeJS.ProcessEnv {
  if (process.platform !== 'linux') return {};
  const folder = join(profile, 'noIcons');
  mkdirSync(folder, { recursive: true });
  const tools = { 'xdg-desktop-menu': NO_ENTRY, 'xdg-icon-resource': '#!/bin/sh\n' };
  for (const [name, script] of Object.entries(tools)) writeFileSync(join(folder, name), script, { mode: 0o755 });
  return { PATH: [folder, process.env.PATH].join(delimiter) };
}

const shortcutsIn = async (folder: string, recursive: boolean): Promise<string[]> =>
  (await readdir(folder, { recursive }).catch(() => []))
    .filter((name) => name.toLowerCase().endsWith('.lnk'))
    .map((name) => join(folder, name));

/** Removes the shortcuts that the browser itself makes on Windows. Their command names the installed app. */
export async function removeShortcuts(profile: string, desktop: string, menu: string): Promise<void> {
  const installed = await readdir(join(profile, 'Default', 'Web Applications', 'Manifest Resources')).catch(() => []);
  const marks = installed.map((app) => Buffer.from(`--app-id=${app}`, 'utf16le'));
  for (const file of [...(await shortcutsIn(desktop, false)), ...(await shortcutsIn(menu, true))]) {
    const content = await readFile(file).catch(() => Buffer.alloc(0));
    if (marks.some((mark) => content.includes(mark))) await removeFile(file).catch(() => {});
  }
}

/** Does the same for a client. Only on Windows does the browser make shortcuts. */
export async function removeShortcutsOf(app: HostApp, profile: string): Promise<void> {
  if (process.platform === 'win32') await removeShortcuts(profile, app.path('desktop'), startMenu(app));
}

/** The browser makes them some time after it has installed the app, and again when the app has changed. */
const LOOKS_AFTER_S = [10, 30, 60, 120, 300];

export function removeShortcutsSoon(app: HostApp, profile: string): void {
  for (const seconds of LOOKS_AFTER_S) {
    setTimeout(() => void removeShortcutsOf(app, profile), seconds * 1000).unref();
  }
}
