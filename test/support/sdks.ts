import { build } from 'esbuild';

/** An entry of the SDKs, "tracking/index", as a plain script that puts its exports under a global name. */
export async function sdkScript(entry: string, globalName = 'sdk'): Promise<string> {
  const entryPoints = [`app/preload/velk-win-page/sdk/${entry}.ts`];
  const { outputFiles } = await build({ entryPoints, bundle: true, write: false, format: 'iife', globalName });
  return `${outputFiles[0].text}\nwindow.${globalName} = ${globalName};`;
}
