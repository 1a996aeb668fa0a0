import { type BrowserWindow, screen } from 'electron';
import { appWindows, isLiveWindow } from '../../app-state';
import { registerIpc, registerIpcEvent, sendToPage } from '../../shell/ipc/register-ipc';
import { isSenderOf } from '../../shell/ipc/sender-windows';
import { createFloatingWindow, showWithoutFocus } from '../floating-window';

const CAMERA_PREVIEW_SIZE = 200;

/** Id of the camera shown in the floating preview, or null while the preview is hidden. */
let cameraPreviewDeviceId: string | null = null;

const getPreview = () => (isLiveWindow(appWindows.cameraPreview) ? appWindows.cameraPreview : null);

/** Returns the bottom right corner of the primary display, including the area of its Dock. */
function getCameraPreviewBounds() {
  const { x, y, width, height } = screen.getPrimaryDisplay().bounds;
  return {
    x: Math.round(x + width - CAMERA_PREVIEW_SIZE),
    y: Math.round(y + height - CAMERA_PREVIEW_SIZE),
    width: CAMERA_PREVIEW_SIZE,
    height: CAMERA_PREVIEW_SIZE,
  };
}

function openCameraPreview(): BrowserWindow {
  const preview = createFloatingWindow('screen-saver', {
    route: '/camera-preview',
    title: 'Camera preview',
    ...getCameraPreviewBounds(),
    movable: false,
    focusable: false,
    skipTaskbar: true,
  });
  preview.setContentProtection(true);
  // Forwards no mouse moves to the page, because that disturbs the hover effects of the macOS Dock below.
  preview.setIgnoreMouseEvents(true);
  preview.once('closed', () => {
    if (appWindows.cameraPreview !== preview) return;
    appWindows.cameraPreview = null;
    cameraPreviewDeviceId = null;
  });
  return preview;
}

/** Makes the camera preview's page open the given camera, so that the picture is ready when the preview is shown. */
function prepareCameraPreviewWindow(deviceId: string | null): BrowserWindow {
  cameraPreviewDeviceId = deviceId;
  const preview = getPreview();
  if (preview) {
    sendToPage(preview.webContents, 'camera-preview-device', deviceId);
    return preview;
  }
  appWindows.cameraPreview = openCameraPreview();
  return appWindows.cameraPreview;
}

/**
 * Hides the camera preview but keeps its page loaded. Sending null makes the page release the camera, whose light then
 * goes off.
 */
function hideCameraPreviewWindow(): void {
  cameraPreviewDeviceId = null;
  const preview = getPreview();
  if (!preview) return;
  sendToPage(preview.webContents, 'camera-preview-device', null);
  preview.hide();
}

function closeCameraPreviewWindow(): void {
  const preview = getPreview();
  appWindows.cameraPreview = null;
  cameraPreviewDeviceId = null;
  preview?.close();
}

function readDeviceId(value: unknown): string | null {
  if (value === null || value === undefined || typeof value === 'string') return value ?? null;
  throw new Error(`The camera must be named by its id, not by ${JSON.stringify(value)}.`);
}

export const cameraPreview = { closeCameraPreviewWindow };

export function registerCameraPreview(): void {
  registerIpc('prepare-camera-preview', (_event, deviceId) => {
    prepareCameraPreviewWindow(readDeviceId(deviceId));
  });
  registerIpc('show-camera-preview', (_event, deviceId) => {
    showWithoutFocus(prepareCameraPreviewWindow(readDeviceId(deviceId)));
  });
  registerIpc('hide-camera-preview', hideCameraPreviewWindow);
  registerIpcEvent('camera-preview-ready', ({ sender }) => {
    if (isSenderOf(getPreview(), sender)) sendToPage(sender, 'camera-preview-device', cameraPreviewDeviceId);
  });
}
