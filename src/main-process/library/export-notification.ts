import path from 'node:path';
import { Notification, shell } from 'electron';
import { appState } from '../app-state';
import { assertAbsolutePath } from '../shell/ipc/argument-validators';
import { registerIpc } from '../shell/ipc/register-ipc';

/** Keeps notifications from garbage collection, after which a click would reach no listener. */
const openNotifications = new Set<Notification>();

/** Tells the user that a video is ready. A click shows it in the Finder. */
function showRecordingExportCompleteNotification(filePath: string | null): void {
  if (!appState.preferences.notifyWhenRecordingExportComplete || !Notification.isSupported()) return;
  const notification = new Notification({
    title: 'Recording export complete',
    body: filePath === null ? 'Your export is ready.' : `${path.basename(filePath)} is ready.`,
    silent: false,
  });
  if (filePath !== null) notification.on('click', () => shell.showItemInFolder(filePath));
  openNotifications.add(notification);
  notification.once('close', () => openNotifications.delete(notification));
  notification.show();
}

export function registerExportNotification(): void {
  registerIpc('export:show-recording-complete-notification', (_event, filePath) => {
    const namesFile = typeof filePath === 'string' && filePath.trim() !== '';
    showRecordingExportCompleteNotification(namesFile ? assertAbsolutePath(filePath, 'filePath') : null);
  });
}
