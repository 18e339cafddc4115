// At the end of a test run, names the tests that passed only at the second try, and sends the counts to `npm test`.
import { relative } from 'node:path';

export default class Reporter {
  onInit({ config }) {
    this.pattern = config.testNamePattern;
  }

  onTestRunEnd(files) {
    // Tests that the name pattern leaves out would otherwise count as skipped.
    const isWanted = ({ fullName }) => this.pattern?.test(fullName.replaceAll(' > ', ' ')) ?? true;
    const tests = (state) => files.flatMap((file) => [...file.children.allTests(state)].filter(isWanted));
    const again = tests('passed').filter((test) => test.diagnostic()?.retryCount > 0);
    if (again.length > 0) console.log('Passed only at the second try:');
    for (const test of again) {
      const [{ message = '', diff = '', stacks = [] } = {}] = test.result().errors ?? [];
      const places = stacks.map(({ file, line }) => `${relative('.', file)}:${line}`);
      console.log(`  ${test.module.relativeModuleId} > ${test.fullName}\n    ${places.join(', ')}`);
      console.log(`    ${message.slice(0, 2000)}\n${diff.slice(0, 2000)}`);
    }
    process.send?.(Object.fromEntries(['passed', 'failed', 'skipped'].map((state) => [state, tests(state).length])));
  }
}
