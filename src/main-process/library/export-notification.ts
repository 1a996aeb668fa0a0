import path from 'node:path';
import { Notification, shell } from 'electron';
import { appState } from '../app-state';
import type { NotificationService } from '../services/library';
import { assertAbsolutePath } from '../shell/ipc/argument-validators';
import { registerIpc } from '../shell/ipc/register-ipc';
import { showMessageBox } from '../shell/windows/show-message-box';

/** Keeps references to open notifications. After garbage collection, a click on one would have no effect. */
const openNotifications = new Set<Notification>();

function notify(title: string, body: string, listeners: { click?: () => void; failed?: () => void }): void {
  const notification = new Notification({ title, body, silent: false });
  const { click, failed } = listeners;
  if (click) notification.on('click', click);
  if (failed) notification.once('failed', failed);
  openNotifications.add(notification);
  const forget = () => openNotifications.delete(notification);
  notification.once('close', forget).once('failed', forget);
  notification.show();
}

/**
 * Announces a failure by a notification, or by a message box if notifications are off. Otherwise, the user would
 * believe that the work is finished.
 */
const announceFailure = (title: string, body: string) =>
  notify(title, body, { failed: () => void showMessageBox({ type: 'error', message: title, detail: body }) });

/** Announces a finished video. A click shows the file in the Finder. */
function showRecordingExportCompleteNotification(filePath: string | null): void {
  if (!appState.preferences.notifyWhenRecordingExportComplete) return;
  if (filePath === null) notify('Recording export complete', 'Your export is ready.', {});
  else {
    const body = `${path.basename(filePath)} is ready.`;
    notify('Recording export complete', body, { click: () => shell.showItemInFolder(filePath) });
  }
}

export const notifications: NotificationService = {
  announceExport({ status, outputPath, errorMessage }) {
    if (status === 'completed') {
      showRecordingExportCompleteNotification(outputPath);
      if (appState.preferences.revealExportsAfterSave) shell.showItemInFolder(outputPath);
    }
    if (status === 'failed')
      announceFailure('Export failed', `${path.basename(outputPath)}: ${errorMessage || 'Please try again.'}`);
  },
  announceFailure,
};

export function registerExportNotification(): void {
  registerIpc('export:show-recording-complete-notification', (_event, filePath) => {
    const namesFile = typeof filePath === 'string' && filePath.trim() !== '';
    showRecordingExportCompleteNotification(namesFile ? assertAbsolutePath(filePath, 'filePath') : null);
  });
}
