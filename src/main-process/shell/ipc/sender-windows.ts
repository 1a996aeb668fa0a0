import type { BrowserWindow, WebContents } from 'electron';
import { appWindows, isLiveWindow } from '../../app-state';
import { services } from '../../services';

/** Whether a call came from this window's present page. */
export const isSenderOf = (window: BrowserWindow | null, sender: WebContents): boolean =>
  isLiveWindow(window) && window.webContents === sender;

export const isDockWindowSender = (sender: WebContents) => isSenderOf(appWindows.dock, sender);
export const isAuthWindowSender = (sender: WebContents) => isSenderOf(appWindows.auth, sender);
export const isPermissionsWindowSender = (sender: WebContents) => isSenderOf(appWindows.permissions, sender);
export const isActiveCaptureEditorSender = (sender: WebContents) => isSenderOf(appWindows.captureEditor, sender);
export const isActiveCapturePreviewSender = (sender: WebContents) => isSenderOf(appWindows.capturePreview, sender);

/** Whether an action on the preview card belongs to the screenshot that is shown now. */
export function isCurrentCapturePreviewAction(sender: WebContents, payload: unknown): payload is { token: number } {
  if (!isActiveCapturePreviewSender(sender) || typeof payload !== 'object' || payload === null) return false;
  return 'token' in payload && payload.token === services.capturePreview.capturePreviewGeneration;
}
