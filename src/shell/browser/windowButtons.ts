// The browser draws three buttons over the top right corner of every window, where pages have their own.
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { delimiter, join } from 'node:path';

export interface WindowButtons {
  /** What the browser's process needs in its environment to draw none. */
  env: NodeJS.ProcessEnv;
  /** Pixels that they may take all the same. */
  width: number;
}

/** The browser tells no document of a window without a frame where its buttons are. */
const WIDTH = process.platform === 'win32' ? 138 : 104;

const TOOLKITS = ['gtk-3.0', 'gtk-4.0'];

function namesButtons(file: string): boolean {
  try {
    return /^\s*gtk-decoration-layout\s*=.*(minimize|maximize|close)/m.test(readFileSync(file, 'utf8'));
  } catch {
    return false;
  }
}

/** A desktop hands its setting to programs itself, and that counts more than any file; so does the person's own file. */
function isOverruled(env: NodeJS.ProcessEnv): boolean {
  if (env.XDG_CURRENT_DESKTOP || env.WAYLAND_DISPLAY) return true;
  const own = env.XDG_CONFIG_HOME || join(homedir(), '.config');
  return TOOLKITS.some((toolkit) => namesButtons(join(own, toolkit, 'settings.ini')));
}

/** On Linux the browser takes them from the desktop's settings: it gets some without buttons, kept in `folder`. */
export function removeWindowButtons(folder: string, headless: boolean): WindowButtons {
  if (headless) return { env: {}, width: 0 };
  if (process.platform !== 'linux' || folder.includes(delimiter)) return { env: {}, width: WIDTH };
  for (const toolkit of TOOLKITS) {
    mkdirSync(join(folder, toolkit), { recursive: true });
    writeFileSync(join(folder, toolkit, 'settings.ini'), '[Settings]\ngtk-decoration-layout=:\n');
  }
  // At both ends: the first folder should count most, but the toolkit lets the last one win.
  const folders = [folder, process.env.XDG_CONFIG_DIRS || '/etc/xdg', folder];
  return { env: { XDG_CONFIG_DIRS: folders.join(delimiter) }, width: isOverruled(process.env) ? WIDTH : 0 };
}
