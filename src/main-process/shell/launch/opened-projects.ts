import { app } from 'electron';
import { appState } from '../../app-state';
import { services } from '../../services';
import { openPendingGate } from './activation';
import { isFullyAuthorized } from './authorization';

/** The project that waits until the main application may open it. A later one takes its place. */
let pendingProjectPath: string | null = null;

/** Opens the waiting project once the user is signed in and onboarded. */
export async function flushPendingProjectOpen(): Promise<void> {
  if (pendingProjectPath === null || !app.isReady() || !isFullyAuthorized()) return;
  const projectPath = pendingProjectPath;
  pendingProjectPath = null;
  await services.editorWindows.openProjectBundle(projectPath);
}

export function requestProjectOpen(projectPath: string): void {
  pendingProjectPath = projectPath;
  // The start opens the gate by itself. Whoever passes it sees the project.
  if (!appState.hasStarted || !openPendingGate()) void flushPendingProjectOpen();
}
