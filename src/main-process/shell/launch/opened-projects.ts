import { app } from 'electron';
import { appState } from '../../app-state';
import { services } from '../../services';
import { openPendingGate } from './activation';
import { isFullyAuthorized } from './authorization';

/** Path of a project to open once the user has signed in and finished the onboarding. A later one replaces it. */
let pendingProjectPath: string | null = null;

/** Opens the project that waits for the end of the start, if the user is signed in and has finished the onboarding. */
export async function flushPendingProjectOpen(): Promise<void> {
  if (pendingProjectPath === null || !app.isReady() || !isFullyAuthorized()) return;
  const projectPath = pendingProjectPath;
  pendingProjectPath = null;
  await services.editorWindows.openProjectBundle(projectPath);
}

export function requestProjectOpen(projectPath: string): void {
  pendingProjectPath = projectPath;
  // Opens the sign-in or onboarding first if the user still needs it. During the start of the application, it opens by
  // itself.
  if (!appState.hasStarted || !openPendingGate()) void flushPendingProjectOpen();
}
