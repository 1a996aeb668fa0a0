import { type BrowserWindow, screen } from 'electron';
import { appWindows, isLiveWindow } from '../../app-state';
import { registerIpc, registerIpcEvent, sendToPage } from '../../shell/ipc/register-ipc';
import { isSenderOf } from '../../shell/ipc/sender-windows';
import { createFloatingWindow, showWithoutFocus } from '../floating-window';

const CAMERA_PREVIEW_SIZE = 200;

/** The camera that the bubble shows; null while it is hidden. */
let cameraPreviewDeviceId: string | null = null;

const getPreview = () => (isLiveWindow(appWindows.cameraPreview) ? appWindows.cameraPreview : null);

/** The bottom right corner of the primary display, over its Dock too. */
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
  // Without the forwarding of moves, which would disturb the hover effects of the system's Dock below.
  preview.setIgnoreMouseEvents(true);
  preview.once('closed', () => {
    if (appWindows.cameraPreview !== preview) return;
    appWindows.cameraPreview = null;
    cameraPreviewDeviceId = null;
  });
  return preview;
}

/** The page opens the camera for each device that it is sent, so the picture is there when the bubble is shown. */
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

/** The page stays loaded; without a device it lets go of the camera, whose light then goes out. */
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
