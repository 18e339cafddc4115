import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

/** A built script of the host's pages. The build keeps the layout of the sources below its own folder "src". */
export function scriptFile(name: 'messenger' | 'shell'): string {
  const relative = join('shell', 'inBrowser', `${name}.js`);
  let folder = dirname(fileURLToPath(import.meta.url));
  while (dirname(folder) !== folder) {
    for (const root of [folder, join(folder, 'dist', 'client', 'src')])
      if (existsSync(join(root, relative))) return join(root, relative);
    folder = dirname(folder);
  }
  throw new Error(`The client is not built: ${relative} is missing.`);
}
