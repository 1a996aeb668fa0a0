/** Names the tests that passed only at their second try, after Vitest's own summary. */
export default class FlakyReporter {
  onTestRunEnd(modules) {
    const flaky = modules
      .flatMap((module) => [...module.children.allTests()])
      .filter((test) => test.diagnostic()?.flaky);
    if (flaky.length === 0) return;
    console.log(`Flaky, passed only at the second try: ${flaky.map(({ fullName }) => `"${fullName}"`).join(', ')}`);
  }
}
