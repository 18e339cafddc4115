// Makes the client known to the desktop: its place in the menu, and the links that it opens.
import { execFile } from 'node:child_process';
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { promisify } from 'node:util';
import type { HostApp, HostSettings } from '../types';
import { windowsName } from './disk';
import { iconFile, shortcutFile } from './shortcutFile';
import { systemProgram } from './windows';

const run = promisify(execFile);

/**
 * Quotes a word of a command, but only if needed, since not every desktop understands quotes. In these files "%" begins
 * a field and is doubled, and so is each "\".
 */
function quoted(word: string): string {
  const marked = word.replaceAll('%', '%%');
  if (/^[\p{L}\p{N}_/.:=%-]+$/u.test(marked)) return marked;
  return `"${marked.replace(/["`$\\]/g, '\\$&').replaceAll('\\', '\\\\')}"`;
}

const plain = (text: string): string => text.replaceAll('\\', '\\\\').replaceAll('\n', ' ');

/** The text of the client's menu entry. The menu shows it only for an installed client whose program exists. */
export function desktopEntry(
  settings: HostSettings,
  command: readonly string[],
  scheme?: string,
  program = command[0],
): string {
  const { name, title, icon, packaged } = settings;
  const entry = {
    Type: 'Application',
    Name: plain(title || name),
    Exec: `${command.map(quoted).join(' ')} %u`,
    ...(packaged
      ? {
          TryExec: plain(program),
          Categories: 'Education;',
          StartupWMClass: name,
          ...(icon && { Icon: plain(icon) }),
        }
      : { NoDisplay: 'true' }),
    ...(scheme && { MimeType: `x-scheme-handler/${scheme};` }),
  };
  const lines = Object.entries(entry).map(([key, value]) => `${key}=${value}\n`);
  return `[Desktop Entry]\n${lines.join('')}`;
}

/** Returns the folder in which the desktop looks for menu entries. */
function entriesFolder(app: HostApp): string {
  if (app.settings.dataDir) return join(app.path('home'), 'applications');
  return join(process.env.XDG_DATA_HOME || join(app.path('home'), '.local/share'), 'applications');
}

/** Writes a file only if its content changes, because after each change the desktop reads its whole menu again. */
async function keep(file: string, content: string | Buffer, mode?: number): Promise<void> {
  const present = await readFile(file).catch(() => undefined);
  if (present?.equals(Buffer.from(content))) return;
  await mkdir(dirname(file), { recursive: true });
  await writeFile(file, content, { mode });
}

/**
 * Returns a command that needs no quotes. Outside of the large desktops `xdg-open` splits a command at each space and
 * knows no quotes. So a command that needs them is put into a script, whose path needs none.
 */
async function withoutQuotes(command: readonly string[], script: string): Promise<readonly string[]> {
  if (command.every((word) => quoted(word) === word)) return command;
  const words = command.map((word) => `'${word.replaceAll("'", "'\\''")}'`);
  await keep(script, `#!/bin/sh\nexec ${words.join(' ')} "$@"\n`, 0o755);
  return [script];
}

async function registerOnLinux(app: HostApp, command: readonly string[], scheme: string): Promise<void> {
  const { name, packaged, dataDir } = app.settings;
  // A run from the source tree does not take the installed client's place in the menu.
  const id = packaged ? `${name}.desktop` : `${name}-${scheme}.desktop`;
  const folder = entriesFolder(app);
  const starter = await withoutQuotes(command, join(folder, `${id.replaceAll(' ', '-')}.sh`));
  await keep(join(folder, id), desktopEntry(app.settings, starter, scheme, command[0]));
  if (scheme && !dataDir) await run('xdg-mime', ['default', id, `x-scheme-handler/${scheme}`]);
}

/** Returns the folder of this account's part of the Start menu. */
export const startMenu = (app: HostApp): string =>
  join(app.path('appData'), 'Microsoft', 'Windows', 'Start Menu', 'Programs');

/** Returns the client's own shortcut there. */
export const ownShortcut = (app: HostApp): string =>
  join(startMenu(app), `${windowsName(app.settings.title || app.settings.name)}.lnk`);

async function putIntoStartMenu(app: HostApp, [program, ...args]: readonly string[]): Promise<void> {
  // A client in a folder of the network has no letter of a drive, and a shortcut to it would need another form.
  if (!/^[a-z]:/i.test(program)) return;
  const { icon } = app.settings;
  const iconPath = join(app.path('userData'), 'icon.ico');
  const picture = icon && iconFile(await readFile(icon));
  if (picture) await keep(iconPath, picture);
  await keep(ownShortcut(app), shortcutFile({ program, args, icon: picture && iconPath }));
}

async function registerScheme({ title, name }: HostSettings, command: readonly string[], scheme: string) {
  const key = `HKCU\\Software\\Classes\\${scheme}`;
  // Windows puts the address in the place of "%1". A "%" in a path is doubled.
  const opens = [...command.map((word) => word.replaceAll('%', '%%')), '%1'].map((word) => `"${word}"`).join(' ');
  const add = (...args: string[]) => run(systemProgram('reg.exe'), ['add', ...args, '/f'], { windowsHide: true });
  await add(key, '/ve', '/d', `URL:${title || name}`);
  await add(key, '/v', 'URL Protocol', '/d', '');
  await add(`${key}\\shell\\open\\command`, '/ve', '/d', opens);
}

/** Does all of this for the person's own account, which needs no administrator. */
async function registerOnWindows(app: HostApp, command: readonly string[], scheme: string): Promise<void> {
  await Promise.all([putIntoStartMenu(app, command), scheme && registerScheme(app.settings, command, scheme)]);
}

/** Returns false if there is nothing to do. A client that runs from its source tree opens links only on Linux. */
export async function register(app: HostApp, command: readonly string[], scheme: string): Promise<boolean> {
  const { packaged, dataDir } = app.settings;
  if (process.platform === 'linux' && (packaged || scheme)) await registerOnLinux(app, command, scheme);
  else if (process.platform === 'win32' && packaged && !dataDir) await registerOnWindows(app, command, scheme);
  else return false;
  return true;
}
