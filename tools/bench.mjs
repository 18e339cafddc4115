// `npm run bench`: medians of several runs, each beside a bare browser or a plain tool that does the same in the same
// run. Words after it choose: `npm run bench -- start requests`.
import { readdir } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { command, root, setUp } from './setup.mjs';

await command(async () => {
  Object.assign(process.env, await setUp());
  const folder = join(root, 'tools/bench');
  const wanted = process.argv.slice(2);
  const names = (await readdir(folder)).map((file) => basename(file, '.mjs')).filter((name) => name !== 'support');
  const unknown = wanted.filter((name) => !names.includes(name));
  if (unknown.length > 0) {
    console.error(`No measurement "${unknown.join('", "')}"; there are ${names.join(', ')}.`);
    return 1;
  }
  let hasFailed = false;
  for (const name of wanted.length > 0 ? wanted : names) {
    const { run } = await import(pathToFileURL(join(folder, `${name}.mjs`)));
    console.log(`\n${name}`);
    const rows = await run().catch((error) => {
      hasFailed = true;
      console.error(`  No result: ${error.stack}`);
      return [];
    });
    for (const { name: what, ours, beside, unit } of rows) {
      const ratio = beside ? `  ${(ours / beside).toFixed(2)} times` : '';
      const other = beside === undefined ? '' : ` beside ${beside} ${unit}`;
      console.log(`  ${what}: ${ours} ${unit}${other}${ratio}`);
    }
  }
  return hasFailed ? 1 : 0;
});
