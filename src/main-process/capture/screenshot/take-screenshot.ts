import { randomUUID } from 'node:crypto';
import { mkdir } from 'node:fs/promises';
import path from 'node:path';
import { messageOf } from '#contracts/base/message-of';
import type { CaptureTakeResult } from '#contracts/capture/screenshot';
import { appState, appWindows, isLiveWindow } from '../../app-state';
import { writePngToClipboard } from '../../copy-to-clipboard';
import { acceptsFiles, chooseFolder } from '../../library/choose-folder';
import { formatLumarekFileStem } from '../../library/file-stem';
import { reserveUniquePath } from '../../library/unique-path';
import { assertPngDecodes } from '../../png-file';
import { services } from '../../services';
import { getDefaultCaptureRoot } from '../../shell/files/managed-folders';
import { registerManagedRoot } from '../../shell/files/managed-paths';
import { registerIpc } from '../../shell/ipc/register-ipc';
import { playCaptureSound } from '../desktop/capture-sound';
import { captureDock } from '../dock/capture-dock';
import { finishAreaCaptureTrace, traceAreaCapture } from '../selection/area-capture-trace';
import { areaSelection } from '../selection/area-selection';
import { pickers } from '../selection/pickers';
import { type AreaFreeze, type AreaSelectionScreenshot, takeAreaFreeze } from './area-freeze';
import { deliverCapturePreview, prepareCapturePreviewWindow } from './preview-card';
import { buildCapturePreviewThumbnail } from './preview-thumbnail';
import { hadScreencaptureAccess, requireNewAccessCheck, validateScreencaptureAccess } from './screencapture-access';
import { readScreenshotRequest, type ScreenshotRequest } from './screenshot-request';
import { takePicture, waitForFreeze } from './take-picture';

const SCREEN_RECORDING_ACCESS_REQUIRED_MESSAGE =
  'Screen Recording permission is required. Enable Lumarek in System Settings and try again.';

interface Screenshot {
  request: ScreenshotRequest;
  filePath: string;
  timestamp: number;
  /** Counts the screenshots since the application's start. */
  number: number;
}

let screenshotCount = 0;
/** Number of the latest screenshot that was copied automatically. */
let lastCopiedNumber = 0;

const isDockVisible = () => isLiveWindow(appWindows.dock) && appWindows.dock.isVisible();

function hideSelectionSurfaces(): void {
  areaSelection.parkAreaSelectionWindow();
  pickers.hideWindowSelectionOverlay();
}

/**
 * Shows the preview card, plays the shutter sound and copies the picture, without waiting for any of them to finish.
 */
async function announce({ request, filePath, timestamp, number }: Screenshot, png: Buffer): Promise<void> {
  const token = prepareCapturePreviewWindow();
  const thumbnail = await buildCapturePreviewThumbnail(png);
  if (!thumbnail) {
    await assertPngDecodes(png, 'Screenshot capture');
    throw new Error('Screenshot capture produced an unreadable preview image.');
  }
  playCaptureSound();
  const { mode, rect } = request;
  const displayDimensions =
    mode === 'area' && rect ? { width: Math.round(rect.width), height: Math.round(rect.height) } : undefined;
  deliverCapturePreview({ filePath, thumbnail, timestamp, mode, displayDimensions }, token).catch((error) =>
    console.error('[capture-preview] delivery failed:', error),
  );
  if (!appState.preferences.copyCapturesToClipboard) return;
  setImmediate(() => {
    // A large screenshot may be ready after a smaller one that was taken later, which stays on the clipboard.
    if (number < lastCopiedNumber) return;
    try {
      writePngToClipboard(png);
      lastCopiedNumber = number;
    } catch (error) {
      console.error('[capture] copy to clipboard failed:', error);
    }
  });
}

function addToRecents(filePath: string): void {
  try {
    services.receipts.add({
      id: randomUUID(),
      kind: 'capture',
      filePath,
      thumbnailPath: filePath,
      title: path.parse(filePath).name || 'Screenshot',
      createdAtIso: new Date().toISOString(),
    });
  } catch (error) {
    console.error('[receipts] failed to record capture receipt:', error);
  }
}

/** Takes the picture first, and checks the permission only after a failure, because the user is waiting. */
async function takePermittedPicture(
  { request, filePath }: Screenshot,
  frozen: AreaSelectionScreenshot | null,
): Promise<Buffer> {
  try {
    return await takePicture(request, frozen, filePath);
  } catch (error) {
    requireNewAccessCheck();
    if (await validateScreencaptureAccess()) throw error;
    throw new Error(SCREEN_RECORDING_ACCESS_REQUIRED_MESSAGE, { cause: error });
  }
}

/**
 * Hides our windows before the screenshot. Returns the picture that was taken for the area selection, if there is one.
 */
async function hideOwnWindows(
  request: ScreenshotRequest,
  freeze: AreaFreeze | null,
): Promise<AreaSelectionScreenshot | null> {
  if (!hadScreencaptureAccess() && !(await validateScreencaptureAccess())) {
    // Hides the selection overlay, which would cover the system's permission dialog.
    if (request.useFrozenAreaScreenshot) hideSelectionSurfaces();
    if (freeze) traceAreaCapture(freeze.traceId, 'screen-recording-permission-unavailable');
    throw new Error(SCREEN_RECORDING_ACCESS_REQUIRED_MESSAGE);
  }
  if (isDockVisible()) captureDock.hideDockWindow();
  // Hides the selection overlay before any slow step, because it would keep catching clicks.
  hideSelectionSurfaces();
  return freeze && (await waitForFreeze(freeze));
}

/** Takes the screenshot, saves it in the folder and returns its path. */
async function saveScreenshot(
  folder: string,
  taken: Omit<Screenshot, 'filePath'>,
  frozen: AreaSelectionScreenshot | null,
): Promise<string> {
  const name = `${formatLumarekFileStem('Screenshot', new Date(taken.timestamp))}.png`;
  const { filePath, release } = reserveUniquePath(folder, name);
  const screenshot = { ...taken, filePath };
  try {
    await mkdir(folder, { recursive: true });
    // Allows the preview card, the editor and the library to read and write files in this folder.
    await registerManagedRoot(folder);
    await announce(screenshot, await takePermittedPicture(screenshot, frozen));
    return filePath;
  } finally {
    release();
  }
}

/**
 * Saves the screenshot in the chosen folder. If that accepts no files, uses the default folder and returns a notice.
 */
async function saveWherePossible(
  folder: string,
  screenshot: Omit<Screenshot, 'filePath'>,
  frozen: AreaSelectionScreenshot | null,
): Promise<{ filePath: string; notice?: string }> {
  try {
    return { filePath: await saveScreenshot(folder, screenshot, frozen) };
  } catch (error) {
    if (await acceptsFiles(folder)) throw error;
    const refusal = `Lumarek can't save files in "${path.basename(folder)}"`;
    const advice = 'Choose another capture folder in the settings.';
    const usual = getDefaultCaptureRoot();
    if (folder === usual) throw new Error(`${refusal}. ${advice}`, { cause: error });
    const { filePath } = await saveWherePossible(usual, screenshot, frozen);
    return { filePath, notice: `${refusal}, so this screenshot is in "${path.basename(usual)}". ${advice}` };
  }
}

async function takeScreenshot(options: unknown): Promise<CaptureTakeResult> {
  const timestamp = Date.now();
  const number = ++screenshotCount;
  const wasDockVisible = isDockVisible();
  let request: ScreenshotRequest;
  try {
    request = readScreenshotRequest(options);
  } catch (error) {
    return { ok: false, error: messageOf(error) };
  }

  const freeze = request.useFrozenAreaScreenshot ? takeAreaFreeze() : null;
  try {
    const frozen = await hideOwnWindows(request, freeze);
    const folder = chooseFolder(appState.preferences.captureFolder, getDefaultCaptureRoot());
    const { filePath, ...notice } = await saveWherePossible(folder, { request, timestamp, number }, frozen);
    if (freeze) finishAreaCaptureTrace(freeze.traceId, 'screenshot-saved', { mode: request.mode });
    addToRecents(filePath);
    return { ok: true, path: filePath, dir: path.dirname(filePath), timestamp, ...notice };
  } catch (error) {
    console.error('[capture] screencapture failed:', error);
    if (freeze) finishAreaCaptureTrace(freeze.traceId, 'screenshot-failed', { error: messageOf(error) });
    if (wasDockVisible) captureDock.revealDockWindow();
    return { ok: false, error: messageOf(error) };
  } finally {
    freeze?.drop();
  }
}

export function registerScreenshots(): void {
  registerIpc('capture:take', (_event, options) => takeScreenshot(options));
}
