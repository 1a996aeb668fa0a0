/** Lists tests that passed only at their second try, with their first error, after Vitest's summary. */
export default class FlakyReporter {
  onTestRunEnd(modules) {
    const flaky = modules
      .flatMap((module) => [...module.children.allTests()])
      .filter((test) => test.diagnostic()?.flaky);
    if (flaky.length === 0) return;
    console.log(`Flaky, passed only at the second try: ${flaky.map(({ fullName }) => `"${fullName}"`).join(', ')}`);
    for (const test of flaky) {
      for (const { stack, message } of test.result().errors ?? []) console.log(stack ?? message);
    }
  }
}
