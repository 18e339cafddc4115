import { mkdirSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';

/** The last argument names the entry, which by then lies on the desktop too. */
const NO_ENTRY = `#!/bin/sh
for entry; do :; done
rm -f "$(xdg-user-dir DESKTOP 2>/dev/null || echo "$HOME/Desktop")/$(basename "$entry")"
`;

/**
 * The browser gives the installed document of the client's windows an icon on the desktop and one in the menus, which
 * start a browser without the client. On Linux it has tools of the system do that; it finds these instead.
 */
export function withoutIcons(profile: string): NodeJS.ProcessEnv {
  if (process.platform !== 'linux') return {};
  const folder = join(profile, 'noIcons');
  mkdirSync(folder, { recursive: true });
  const tools = { 'xdg-desktop-menu': NO_ENTRY, 'xdg-icon-resource': '#!/bin/sh\n' };
  for (const [name, script] of Object.entries(tools)) writeFileSync(join(folder, name), script, { mode: 0o755 });
  return { PATH: [folder, process.env.PATH].join(delimiter) };
}
