// `npm test` sets everything up, then checks formatting, lint and types, and runs all tests. With arguments, only the
// test runner runs, and gets them.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chosen as forOldest } from '../test/support/oldest.mjs';
import { chosen as forWindows } from '../test/support/windows/chosen.mjs';
import { clientNode, command, lacksFor, oldestBrowser, root, run, SetupError, setUp } from './setup.mjs';

const tool = (path) => join(root, 'node_modules', path);
const checks = {
  formatting: [tool('prettier/bin/prettier.cjs'), '--check', '--log-level', 'warn', '.'],
  lint: [tool('eslint/bin/eslint.js'), '--max-warnings', '0', '.'],
  types: [tool('vue-tsc/bin/vue-tsc.js')],
};

/** Shows the output of the checks that fail, and returns their names. */
async function runChecks(env) {
  const failed = await Promise.all(
    Object.entries(checks).map(async ([name, args]) => {
      const { code, output } = await run(clientNode(), args, { env });
      if (code === 0) return [];
      console.log(`--- ${name} ---\n${output.trimEnd()}\n`);
      return [name];
    }),
  );
  return failed.flat();
}

/** What has failed in all runs. It is shown last, where a long output is read first. */
const failures = [];

/** Runs tests and returns how many passed, failed and were skipped. An error outside of all tests counts as failed. */
async function runTests(args, env) {
  // Killed browsers leave files behind, so each run has its own temporary folder, which is deleted at the end.
  const folder = await mkdtemp(join(tmpdir(), 'tests-'));
  const reporters = ['--reporter=dot', '--reporter=./tools/reporter.mjs'];
  // The tests run with the client's Node.js, and start the client with their own.
  const runner = spawn(clientNode(), [tool('vitest/vitest.mjs'), 'run', ...reporters, ...args], {
    cwd: root,
    env: { ...env, TMPDIR: folder },
    stdio: ['inherit', 'inherit', 'inherit', 'ipc'],
  });
  const counts = { passed: 0, failed: 0, skipped: 0 };
  runner.on('message', ({ failures: more, ...told }) => {
    failures.push(...more);
    Object.assign(counts, told);
  });
  const [code] = await once(runner, 'close');
  await rm(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 });
  return { ...counts, failed: code === 0 ? 0 : Math.max(1, counts.failed) };
}

const units = ['--project', 'units'];
const roads = ['--project', 'roads'];
const onWindows = ['--project', 'windows'];

/** Runs only the chosen roads. A title that no road has counts as failed. */
async function runChosen(chosen, args, env) {
  const files = Object.keys(chosen).map((name) => `test/roads/${name}.test.ts`);
  const titles = Object.values(chosen).flat();
  const counts = await runTests([...args, ...files, '-t', `^(${titles.join('|')})`], env);
  const gone = Math.max(0, titles.length - counts.passed - counts.failed - counts.skipped);
  if (gone > 0) console.log(`${gone} of these titles belong to no road: ${titles.join(', ')}`);
  return { ...counts, failed: counts.failed + gone };
}

/** Runs all roads, and the chosen ones again. Names those that cannot run here. */
async function runRoads(env) {
  if (process.platform !== 'linux') return { runs: [], leftOut: { Roads: 'they need Linux' } };
  const { program, lack } = await oldestBrowser();
  const leftOut = {
    'Roads on a display': await lacksFor('display'),
    'Roads on GNOME': await lacksFor('gnome'),
    'Roads on Windows': await lacksFor('windows'),
    'Roads with the oldest browser': lack,
  };
  const runs = [await runTests(roads, env)];
  // Wine often waits, so both fit beside each other.
  const again = await Promise.all([
    // The client is the one that pupils get.
    leftOut['Roads on Windows'] ? [] : runChosen(forWindows, onWindows, { ...env, ROADS_CLIENT: 'installed' }),
    lack ? [] : runChosen(forOldest, [...roads, '--maxWorkers=2'], { ...env, CLIENT_BROWSER: program }),
  ]);
  return { runs: [...runs, ...again.flat()], leftOut };
}

async function runAll(env) {
  // The checks leave most of the processor to the unit tests, and end soon after them. The roads run after the units,
  // since a busy machine delays browsers.
  const checked = runChecks(env);
  const unitRun = await runTests(units, env);
  const { runs, leftOut } = await runRoads(env);
  const wrong = await checked;
  for (const [what, lack] of Object.entries(leftOut)) if (lack) console.log(`${what} were left out: ${lack}`);
  if (wrong.length > 0) console.log(`Not in order, see above: ${wrong.join(', ')}`);
  const sum = (name) => [unitRun, ...runs].reduce((all, counts) => all + counts[name], 0);
  return { passed: sum('passed'), failed: sum('failed'), skipped: sum('skipped'), wrong };
}

async function runSome(args, env) {
  if (!args.includes('--windows')) {
    // Installs the programs. Without them, the roads on a display are skipped.
    await lacksFor('display');
    return runTests(args.some((one) => one.startsWith('--project')) ? args : [...units, ...roads, ...args], env);
  }
  const lack = await lacksFor('windows');
  if (lack) throw new SetupError(`There are no roads on Windows here: ${lack}`);
  return runTests([...onWindows, ...args.filter((one) => one !== '--windows')], env);
}

await command(async () => {
  // The test runner sets the same. Pages are then built so that Vue warns of mistakes.
  process.env.NODE_ENV = 'test';
  const env = await setUp();
  const args = process.argv.slice(2);
  const { passed, failed, skipped, wrong = [] } = await (args.length > 0 ? runSome(args, env) : runAll(env));
  if (failures.length > 0) console.log(['Failed:', ...failures].join('\n'));
  console.log(`${passed} passed, ${failed} failed, ${skipped} skipped`);
  return wrong.length + failed > 0 ? 1 : 0;
});
