import { build } from 'esbuild';

/** Builds an entry of the SDKs, such as "tracking/index", as a plain script. `globalName` will hold its exports. */
export async function sdkScript(entry: string, globalName = 'sdk'): Promise<string> {
  const entryPoints = [`app/preload/velk-win-page/sdk/${entry}.ts`];
  const { outputFiles } = await build({ entryPoints, bundle: true, write: false, format: 'iife', globalName });
  return `${outputFiles[0].text}\nwindow.${globalName} = ${globalName};`;
}
