import { app, dialog } from 'electron';
import { messageOf } from '#contracts/base/message-of';
import { appState } from '../app-state';
import { reportFailedStep } from '../shell/attempt';
import { FuturePreferencesVersionError } from '../shell/preferences/preferences-store';

/** A step of the start. Resolves with false if the application must not start. */
type StartStep = () => Promise<boolean>;

type Action = () => unknown;

/** Creates a step that the application can't work without. A failure is shown to the user and ends the application. */
export const essential =
  (name: string, run: Action): StartStep =>
  async () => {
    try {
      await run();
      return true;
    } catch (error) {
      // Shows no second message if the preferences are of a newer version, because the user has already been told to
      // update.
      if (error instanceof FuturePreferencesVersionError) return false;
      reportFailedStep('start', name, error);
      dialog.showErrorBox('Lumarek can’t start', `It failed to ${name}.\n\n${messageOf(error)}`);
      app.exit(1);
      return false;
    }
  };

/** Creates a step whose failure is only logged. */
export const optional =
  (name: string, run: Action): StartStep =>
  async () => {
    try {
      await run();
    } catch (error) {
      reportFailedStep('start', name, error);
    }
    return true;
  };

/** Creates a step that runs in the background, without delaying the next ones. */
export const background =
  (name: string, run: Action): StartStep =>
  async () => {
    void optional(name, run)();
    return true;
  };

/** Creates a step that deletes old files. Skipped if the files of recovery sessions are unknown. */
export const sweep = (name: string, run: Action): StartStep =>
  optional(name, () => appState.areRecoveryLeasesKnown && run());

export const backgroundSweep = (name: string, run: Action): StartStep => background(name, sweep(name, run));

/** Runs the steps one after another. Returns false if one of them has ended the start. */
export async function runStartSteps(steps: readonly StartStep[]): Promise<boolean> {
  for (const step of steps) if (!(await step())) return false;
  return true;
}
