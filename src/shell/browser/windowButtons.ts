// The browser draws three buttons over the top right corner of every window, where pages have their own. On a Mac they
// are in the top left corner.
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { delimiter, join } from 'node:path';

export interface WindowButtons {
  /** The environment with which the browser draws no buttons. */
  env: NodeJS.ProcessEnv;
  /** Pixels that the buttons may take nevertheless. */
  width: number;
}

/** The width is fixed here, since the browser does not tell documents of unframed windows where its buttons are. */
const WIDTH = { win32: 138, darwin: 78 }[process.platform as string] ?? 104;

const TOOLKITS = ['gtk-3.0', 'gtk-4.0'];

function namesButtons(file: string): boolean {
  try {
    return /^\s*gtk-decoration-layout\s*=.*(minimize|maximize|close)/m.test(readFileSync(file, 'utf8'));
  } catch {
    return false;
  }
}

/** Whether the buttons may appear anyway: the desktop's setting and the person's own file count more than ours. */
function isOverruled(env: NodeJS.ProcessEnv): boolean {
  if (env.XDG_CURRENT_DESKTOP || env.WAYLAND_DISPLAY) return true;
  const own = env.XDG_CONFIG_HOME || join(homedir(), '.config');
  return TOOLKITS.some((toolkit) => namesButtons(join(own, toolkit, 'settings.ini')));
}

/** On Linux the browser reads in settings files which buttons to draw. It gets files without any, kept in `folder`. */
export function removeWindowButtons(folder: string, headless: boolean): WindowButtons {
  if (headless) return { env: {}, width: 0 };
  if (process.platform !== 'linux' || folder.includes(delimiter)) return { env: {}, width: WIDTH };
  for (const toolkit of TOOLKITS) {
    mkdirSync(join(folder, toolkit), { recursive: true });
    writeFileSync(join(folder, toolkit, 'settings.ini'), '[Settings]\ngtk-decoration-layout=:\n');
  }
  // The folder comes first and last: by the rules the first one counts most, but the toolkit uses the last one.
  const folders = [folder, process.env.XDG_CONFIG_DIRS || '/etc/xdg', folder];
  return { env: { XDG_CONFIG_DIRS: folders.join(delimiter) }, width: isOverruled(process.env) ? WIDTH : 0 };
}
