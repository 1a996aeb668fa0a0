/*
 * Checks how error reports are throttled, capped and described, by calling the tracking function
 * and reading the calls that the fake page bridge has recorded. The module under test keeps its
 * count and the times of earlier reports for the life of a page, so the tests load a fresh copy
 * each time.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { installFakePageBridge } from '../testing/fake-page-bridge';

let trackErrorEvent: typeof import('./analytics').trackErrorEvent;
let main: ReturnType<typeof installFakePageBridge>;

/** Loads the module again, as in a new page. */
beforeEach(async () => {
  // Must come before the import below, which would otherwise return the loaded module with the
  // previous test's counts.
  vi.resetModules();
  // Also replaces Date.now(), by which the pause between equal errors is measured.
  vi.useFakeTimers();
  main = installFakePageBridge();
  ({ trackErrorEvent } = await import('./analytics'));
  return () => vi.useRealTimers();
});

const reports = () => main.callsOf('trackException').map(([report]) => report);

test('an error that comes back with every frame is reported twice a minute', () => {
  const fail = () => new Error('No context');
  // Reports go out at seconds 0 and 30. The next would be due at second 60, when the loop has
  // ended.
  for (let second = 0; second < 60; second += 1) {
    trackErrorEvent('js_error', fail());
    vi.advanceTimersByTime(1000);
  }
  expect(reports()).toHaveLength(2);
  expect(main.callsOf('trackEvent')[0]).toEqual(['error_occurred', { source: 'js_error', error_class: 'Error' }]);
});

test('a page sends twenty reports at most', () => {
  // Different messages give different signatures, so only the cap per page can hold back the last
  // five.
  for (let number = 0; number < 25; number += 1) trackErrorEvent('js_error', new Error(`Failure ${number}`));
  expect(reports()).toHaveLength(20);
  expect(main.callsOf('trackEvent')).toHaveLength(20);
});

test('whatever was thrown has a name and a message', () => {
  const cases: [failure: unknown, name: string, message: string, errorClass: string][] = [
    [new TypeError('No frame'), 'TypeError', 'No frame', 'TypeError'],
    [new Error(''), 'Error', 'Unknown error', 'Error'],
    ['Offline', 'NonErrorRejection', 'Offline', 'string'],
    [5, 'NonErrorRejection', 'Unhandled non-Error value (number)', 'number'],
    [undefined, 'NonErrorRejection', 'Unhandled non-Error value (undefined)', 'undefined'],
  ];
  for (const [failure, name, message, errorClass] of cases) {
    trackErrorEvent('unhandled_rejection', failure);
    expect(reports().at(-1)).toMatchObject({ source: 'unhandled_rejection', name, message });
    expect(main.callsOf('trackEvent').at(-1)?.[1]).toMatchObject({ error_class: errorClass });
  }
});
