import { app, dialog } from 'electron';
import { messageOf } from '#contracts/base/message-of';
import { appState } from '../app-state';
import { reportFailedStep } from '../shell/attempt';
import { FuturePreferencesVersionError } from '../shell/preferences/preferences-store';

/** One step of the start. It gives false when the start must end with it. */
type StartStep = () => Promise<boolean>;

type Action = () => unknown;

/** Without this the application is of no use: a failure is shown, and the program ends. */
export const essential =
  (name: string, run: Action): StartStep =>
  async () => {
    try {
      await run();
      return true;
    } catch (error) {
      // The user has been told to update, and the program is about to end.
      if (error instanceof FuturePreferencesVersionError) return false;
      reportFailedStep('start', name, error);
      dialog.showErrorBox('Lumarek can’t start', `It failed to ${name}.\n\n${messageOf(error)}`);
      app.exit(1);
      return false;
    }
  };

/** The application is of use without this: a failure is logged. */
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

/** Begun here and left to run: no window waits for it. */
export const background =
  (name: string, run: Action): StartStep =>
  async () => {
    void optional(name, run)();
    return true;
  };

/** Deletes old files, unless nobody knows which of them recovery sessions need. */
export const sweep = (name: string, run: Action): StartStep =>
  optional(name, () => appState.areRecoveryLeasesKnown && run());

export const backgroundSweep = (name: string, run: Action): StartStep => background(name, sweep(name, run));

/** Runs the steps one after another. False when one of them ended the start. */
export async function runStartSteps(steps: readonly StartStep[]): Promise<boolean> {
  for (const step of steps) if (!(await step())) return false;
  return true;
}
