import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

/** Finds a built script that runs in the browser. The build keeps the layout of the sources below a folder "src". */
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
