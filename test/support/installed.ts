import { copyFile, cp } from 'node:fs/promises';
import { join } from 'node:path';
import { testFolder } from './tracks';

/** A runtime and the code that it runs. */
export interface Program {
  exe: string;
  main: string;
}

/** The built client as it is installed: a runtime of its own, the pages and the code below it. */
export async function install(place?: string): Promise<Program> {
  const folder = place ?? (await testFolder());
  const app = join(folder, 'resources/app');
  const program = { exe: join(folder, 'korvani'), main: join(app, 'core/client/src/index/main.js') };
  await Promise.all([
    copyFile(process.execPath, program.exe),
    cp('dist/client/src', join(app, 'core/client/src'), { recursive: true }),
    cp('dist/client/preload', join(app, 'preload'), { recursive: true }),
    cp('dist/client/static', join(app, 'static'), { recursive: true }),
  ]);
  return program;
}
