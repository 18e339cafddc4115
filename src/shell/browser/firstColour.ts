import { mkdirSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';

const THEME = 'client';

/** The name of each toolkit's own standard theme. */
const USUAL = { 'gtk-3.0': 'Adwaita', 'gtk-4.0': 'Default' };

/**
 * On Linux a window has the background colour of the desktop's theme, mostly a grey, until the browser draws it for the
 * first time. So the browser's process gets a theme with the client's colour. The theme is kept in `folder`.
 */
export function firstColour(folder: string, colour: string): NodeJS.ProcessEnv {
  if (process.platform !== 'linux' || folder.includes(delimiter)) return {};
  for (const [toolkit, usual] of Object.entries(USUAL)) {
    const theme = join(folder, 'themes', THEME, toolkit);
    mkdirSync(theme, { recursive: true });
    const content = `@import url("resource:///org/gtk/libgtk/theme/${usual}/gtk.css");\n.background { background-color: ${colour}; }\n`;
    writeFileSync(join(theme, 'gtk.css'), content);
  }
  const folders = [process.env.XDG_DATA_DIRS || '/usr/local/share:/usr/share', folder];
  return { GTK_THEME: THEME, XDG_DATA_DIRS: folders.join(delimiter) };
}
