import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

/** Finds a built script that runs in the browser. The build keeps the layout of the sources below a folder "src". */
export function scriptFile(name: 'messenger' | 'noBrowser' | 'shell'): string {
  const relative = join('shell', 'inBrowser', `${name}.js`);
  for (let folder = dirname(fileURLToPath(import.meta.url)); ; folder = dirname(folder)) {
    for (const root of [folder, join(folder, 'dist', 'client', 'src')])
      if (existsSync(join(root, relative))) return join(root, relative);
    // The client's own folder ends here. Others may write to the folders above it.
    if (existsSync(join(folder, 'package.json')) || dirname(folder) === folder) break;
  }
  throw new Error(`The client is not built: ${relative} is missing.`);
}
