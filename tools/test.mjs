// `npm test`: sets up, then formatting, lint, types and tests. Arguments go to the test runner, which then runs alone.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { command, root, run, setUp, virtualDisplay } from './setup.mjs';

const tool = (path) => join(root, 'node_modules', path);
const checks = {
  formatting: [tool('prettier/bin/prettier.cjs'), '--check', '--log-level', 'warn', '.'],
  lint: [tool('eslint/bin/eslint.js'), '.'],
  types: [tool('typescript/bin/tsc')],
};

/** Names of the checks that failed, their output shown. */
async function runChecks(env) {
  const failed = await Promise.all(
    Object.entries(checks).map(async ([name, args]) => {
      const { code, output } = await run(process.execPath, args, { env });
      if (code === 0) return [];
      console.log(`--- ${name} ---\n${output.trimEnd()}\n`);
      return [name];
    }),
  );
  return failed.flat();
}

/** Runs the tests and counts them; what broke outside of any test counts as one that failed. */
async function runTests(args, env) {
  const folder = await mkdtemp(join(tmpdir(), 'test-results-'));
  const file = join(folder, 'results.json');
  const reporters = ['--reporter=default', '--reporter=json', `--outputFile.json=${file}`];
  const runner = spawn(process.execPath, [tool('vitest/vitest.mjs'), 'run', ...reporters, ...args], {
    cwd: root,
    env,
    stdio: 'inherit',
  });
  const [code] = await once(runner, 'exit');
  const results = JSON.parse(await readFile(file, 'utf8').catch(() => '{}'));
  await rm(folder, { recursive: true, force: true });
  const { numPassedTests: passed = 0, numFailedTests = 0, numPendingTests: skipped = 0 } = results;
  return { passed, failed: code === 0 ? 0 : Math.max(1, numFailedTests), skipped };
}

await command(async () => {
  const env = await setUp();
  await virtualDisplay();
  const args = process.argv.slice(2);
  const wrong = args.length > 0 ? [] : await runChecks(env);
  const { passed, failed, skipped } = await runTests(args, env);
  if (wrong.length > 0) console.log(`Not in order, see above: ${wrong.join(', ')}`);
  console.log(`${passed} passed, ${failed} failed, ${skipped} skipped`);
  return wrong.length + failed > 0 ? 1 : 0;
});
