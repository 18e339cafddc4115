// At the end of a test run, names the tests that passed only at the second try, and tells `npm test` the counts and
// what has failed.
import { relative } from 'node:path';

/** Where a test or a file has failed first, and how. */
function describe(name, [{ message = '', diff = '', stacks = [] } = {}] = []) {
  const places = stacks.map(({ file, line }) => `${relative('.', file)}:${line}`);
  return `  ${name}\n    ${places.join(', ')}\n    ${message.slice(0, 2000)}\n${diff.slice(0, 2000)}`;
}

const describeTest = (test) => describe(`${test.module.relativeModuleId} > ${test.fullName}`, test.result().errors);

export default class Reporter {
  onInit({ config }) {
    this.pattern = config.testNamePattern;
  }

  onTestRunEnd(files, outside) {
    // Tests that the name pattern leaves out would otherwise count as skipped.
    const isWanted = ({ fullName }) => this.pattern?.test(fullName.replaceAll(' > ', ' ')) ?? true;
    const tests = (state) => files.flatMap((file) => [...file.children.allTests(state)].filter(isWanted));
    const again = tests('passed').filter((test) => test.diagnostic()?.retryCount > 0);
    if (again.length > 0) console.log(['Passed only at the second try:', ...again.map(describeTest)].join('\n'));
    const broken = files.filter((file) => file.errors().length > 0);
    const failures = [
      ...tests('failed').map(describeTest),
      ...broken.map((file) => describe(file.relativeModuleId, file.errors())),
      ...outside.map((error) => describe('outside of all tests', [error])),
    ];
    const counts = ['passed', 'failed', 'skipped'].map((state) => [state, tests(state).length]);
    process.send?.({ ...Object.fromEntries(counts), failures });
  }
}
