// `npm run bench` measures the client, mostly beside a bare browser or a plain tool that does the same work.
// `npm run bench -- start requests` runs only the measurements with these names. A row's `aim` says how many times as
// large as the figure beside it the client's own may be, or how large it may be if there is none beside it. The rows that
// miss their aim are listed at the end. Only what a pupil would notice has an aim.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { realpathSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { clientNode, command, root, setUp } from './setup.mjs';

await command(async () => {
  Object.assign(process.env, await setUp());
  // Some measurements run parts of the client in this process, so it has to be the client's own Node.js.
  const node = clientNode();
  if (realpathSync(node) !== realpathSync(process.execPath)) {
    const args = [fileURLToPath(import.meta.url), ...process.argv.slice(2)];
    const [code] = await once(spawn(node, args, { stdio: 'inherit' }), 'exit');
    return code ?? 1;
  }
  const folder = join(root, 'tools/bench');
  const wanted = process.argv.slice(2);
  const names = (await readdir(folder)).map((file) => basename(file, '.mjs')).filter((name) => name !== 'support');
  const unknown = wanted.filter((name) => !names.includes(name));
  if (unknown.length > 0) {
    console.error(`No measurement "${unknown.join('", "')}"; there are ${names.join(', ')}.`);
    return 1;
  }
  const failed = [];
  const missed = [];
  for (const name of wanted.length > 0 ? wanted : names) {
    const { run } = await import(pathToFileURL(join(folder, `${name}.mjs`)));
    console.log(`\n${name}`);
    const rows = await run().catch((error) => {
      failed.push(name);
      console.error(`  No result: ${error.stack}`);
      return [];
    });
    for (const { name: what, ours, beside, unit, aim } of rows) {
      const times = (ours / beside).toFixed(2);
      const ratio = beside ? `  ${times} times` : '';
      const other = beside === undefined ? '' : ` beside ${beside} ${unit}`;
      console.log(`  ${what}: ${ours} ${unit}${other}${ratio}`);
      const [figure, measure] = beside === undefined ? [ours, unit] : [times, 'times'];
      if (aim && !(figure <= aim)) missed.push(`${name}, ${what}: ${figure} ${measure}, aim ${aim}`);
    }
  }
  const ends = [...failed.map((name) => `${name}: no result`), ...missed];
  console.log(ends.length > 0 ? `\nThese miss their aim:\n  ${ends.join('\n  ')}` : '\nEvery aim is met.');
  return failed.length > 0 ? 1 : 0;
});
