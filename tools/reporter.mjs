// The end of a test run: names the tests that passed only when they were tried again, and tells `npm test` the counts.
export default class Reporter {
  onTestRunEnd(files) {
    const tests = (state) => files.flatMap((file) => [...file.children.allTests(state)]);
    const again = tests('passed').filter((test) => test.diagnostic()?.retryCount > 0);
    if (again.length > 0) console.log('Passed only at the second try:');
    for (const test of again) {
      const [reason] = (test.result().errors?.[0]?.message ?? '').split('\n');
      console.log(`  ${test.module.relativeModuleId} > ${test.fullName}\n    ${reason.slice(0, 200)}`);
    }
    process.send?.(Object.fromEntries(['passed', 'failed', 'skipped'].map((state) => [state, tests(state).length])));
  }
}
