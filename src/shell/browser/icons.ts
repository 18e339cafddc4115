import { mkdirSync, writeFileSync } from 'node:fs';
import { copyFile, readdir, readFile } from 'node:fs/promises';
import { delimiter, join } from 'node:path';
import { removeFile } from '../system/disk';
import { ownShortcut, startMenu } from '../system/registration';
import type { HostApp } from '../types';
import { appsIn } from './profile';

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

interface Places {
  desktop: string;
  menu: string;
  /** What the person has pinned to the task bar. */
  pinned: string;
  /** The client's own shortcut. */
  own: string;
}

/**
 * Removes the shortcuts that the browser itself makes on Windows. Their command names the installed app. If the person
 * pins a window of the client to the task bar, Windows makes such a shortcut, too: the client's own takes its place.
 */
export async function removeShortcuts(profile: string, { desktop, menu, pinned, own }: Places): Promise<void> {
  const installed = await readdir(appsIn(profile)).catch(() => []);
  const marks = installed.map((app) => Buffer.from(`--app-id=${app}`, 'utf16le'));
  const isOfBrowser = async (file: string): Promise<boolean> => {
    const content = await readFile(file).catch(() => Buffer.alloc(0));
    return marks.some((mark) => content.includes(mark));
  };
  for (const file of [...(await shortcutsIn(desktop, false)), ...(await shortcutsIn(menu, true))]) {
    if (await isOfBrowser(file)) await removeFile(file).catch(() => {});
  }
  for (const file of await shortcutsIn(pinned, false)) {
    if (await isOfBrowser(file)) await copyFile(own, file).catch(() => {});
  }
}

/** Does the same for a client. Only on Windows does the browser make shortcuts. */
export async function removeShortcutsOf(app: HostApp, profile: string): Promise<void> {
  if (process.platform !== 'win32') return;
  const pinned = join(app.path('appData'), 'Microsoft/Internet Explorer/Quick Launch/User Pinned/TaskBar');
  const places = { desktop: app.path('desktop'), menu: startMenu(app), pinned, own: ownShortcut(app) };
  await removeShortcuts(profile, places);
}

/** The browser makes its shortcuts some time after it has installed the app, and again when the app has changed. */
const LOOKS_AFTER_S = [10, 30, 60, 120, 300];

export function removeShortcutsSoon(app: HostApp, profile: string): void {
  for (const seconds of LOOKS_AFTER_S) {
    setTimeout(() => void removeShortcutsOf(app, profile), seconds * 1000).unref();
  }
}
