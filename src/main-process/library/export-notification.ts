import path from 'node:path';
import { Notification, shell } from 'electron';
import { appState } from '../app-state';
import type { NotificationService } from '../services/library';
import { assertAbsolutePath } from '../shell/ipc/argument-validators';
import { registerIpc } from '../shell/ipc/register-ipc';

/** Keeps notifications from garbage collection, after which a click would reach no listener. */
const openNotifications = new Set<Notification>();

function notify(title: string, body: string, fileToShow: string | null = null): void {
  if (!Notification.isSupported()) return;
  const notification = new Notification({ title, body, silent: false });
  if (fileToShow !== null) notification.on('click', () => shell.showItemInFolder(fileToShow));
  openNotifications.add(notification);
  notification.once('close', () => openNotifications.delete(notification));
  notification.show();
}

/** Tells the user that a video is ready. A click shows it in the Finder. */
function showRecordingExportCompleteNotification(filePath: string | null): void {
  if (!appState.preferences.notifyWhenRecordingExportComplete) return;
  const body = filePath === null ? 'Your export is ready.' : `${path.basename(filePath)} is ready.`;
  notify('Recording export complete', body, filePath);
}

export const notifications: NotificationService = {
  announceExport({ status, outputPath, errorMessage }) {
    if (status === 'completed') showRecordingExportCompleteNotification(outputPath);
    if (status === 'failed')
      notify('Export failed', `${path.basename(outputPath)}: ${errorMessage || 'Please try again.'}`);
  },
  announceFailure: (title, body) => notify(title, body),
};

export function registerExportNotification(): void {
  registerIpc('export:show-recording-complete-notification', (_event, filePath) => {
    const namesFile = typeof filePath === 'string' && filePath.trim() !== '';
    showRecordingExportCompleteNotification(namesFile ? assertAbsolutePath(filePath, 'filePath') : null);
  });
}
