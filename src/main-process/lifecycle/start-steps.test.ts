/*
 * Checks how `runStartSteps` treats each kind of step when it fails, hangs or has to be skipped.
 * Results are read from three places: the returned boolean, the error boxes and the requests
 * recorded by the `app` double.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { appState } from '../app-state';
import { FuturePreferencesVersionError } from '../shell/preferences/preferences-store';
import { app, dialog } from '../testing/electron-double';
import { background, essential, optional, runStartSteps, sweep } from './start-steps';

beforeEach(() => {
  app.asked.length = 0;
  dialog.errorBoxes.length = 0;
  vi.spyOn(console, 'error').mockImplementation(() => {});
});
afterEach(() => vi.restoreAllMocks());

/**
 * Returns a function, so that the rejected promise is only created when the step runs and has
 * somebody to handle it.
 */
const fail = (error: Error) => () => Promise.reject(error);

test('the start goes on after the failure of a step that can be spared, and waits for no background work', async () => {
  const last = vi.fn();
  // The sweep never settles. If the runner waited for it, the last step would not be reached and
  // the test would time out.
  const steps = [
    optional('open recovery', fail(new Error('disk full'))),
    background('sweep', () => new Promise(() => {})),
    background('probe', fail(new Error('no such program'))),
    essential('open the windows', last),
  ];
  await expect(runStartSteps(steps)).resolves.toBe(true);
  expect(last).toHaveBeenCalledOnce();
  expect([dialog.errorBoxes, app.asked]).toEqual([[], []]);
});

test('a failure that leaves the application useless is shown and ends it', async () => {
  const next = vi.fn();
  const steps = [essential('start the media server', fail(new Error('address in use'))), optional('go on', next)];
  await expect(runStartSteps(steps)).resolves.toBe(false);
  expect(next).not.toHaveBeenCalled();
  // The name of the step becomes part of the sentence that the user reads, so names must fit after
  // "It failed to".
  expect(dialog.errorBoxes).toEqual([
    ['Lumarek can’t start', 'It failed to start the media server.\n\naddress in use'],
  ]);
  // Electron's `exit` ends the application without "before-quit" and "will-quit", so the quit
  // handlers don't run for a half-started application.
  expect(app.asked).toEqual([['exit', 1]]);
});

test('settings of a newer version, which the user has been told about, are not reported again', async () => {
  await expect(runStartSteps([essential('load', fail(new FuturePreferencesVersionError(9)))])).resolves.toBe(false);
  // The result is still false, so the start stops here, but this runner adds neither a box nor an
  // exit.
  expect([dialog.errorBoxes, app.asked]).toEqual([[], []]);
});

test('nothing is swept while nobody knows what recovery needs', async () => {
  const deleteFiles = vi.fn();
  const steps = [sweep('sweep', deleteFiles)];
  appState.areRecoveryLeasesKnown = false;
  // A skipped sweep doesn't count as a failure, so the start goes on.
  await expect(runStartSteps(steps)).resolves.toBe(true);
  expect(deleteFiles).not.toHaveBeenCalled();
  // The same step now runs, which shows that the flag is read at each run and not when the step is
  // created.
  appState.areRecoveryLeasesKnown = true;
  await runStartSteps(steps);
  expect(deleteFiles).toHaveBeenCalledOnce();
});
