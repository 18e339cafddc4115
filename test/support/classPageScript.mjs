import { join } from 'node:path';
import { build } from 'esbuild';

/** The school's answer with `classPage.ts` as a plain script. */
export async function classPageScript() {
  const { outputFiles } = await build({
    entryPoints: [join(import.meta.dirname, 'classPage.ts')],
    ...{ bundle: true, write: false, format: 'iife', globalName: 'kit' },
    define: { 'import.meta.env.PROD': 'true', 'process.env.NODE_ENV': '"production"' },
  });
  return { body: outputFiles[0].text, headers: { 'content-type': 'text/javascript' } };
}
