import { randomUUID } from 'node:crypto';
import { mkdir } from 'node:fs/promises';
import path from 'node:path';
import { messageOf } from '#contracts/base/message-of';
import type { CaptureTakeResult } from '#contracts/capture/screenshot';
import { appState, appWindows, isLiveWindow } from '../../app-state';
import { writePngToClipboard } from '../../copy-to-clipboard';
import { chooseFolder } from '../../library/choose-folder';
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
import { doubtScreencaptureAccess, hadScreencaptureAccess, validateScreencaptureAccess } from './screencapture-access';
import { readScreenshotRequest, type ScreenshotRequest } from './screenshot-request';
import { takePicture, waitForFreeze } from './take-picture';

const SCREEN_RECORDING_ACCESS_REQUIRED_MESSAGE =
  'Screen Recording permission is required. Enable Lumarek in System Settings and try again.';

interface Screenshot {
  request: ScreenshotRequest;
  filePath: string;
  timestamp: number;
}

const isDockVisible = () => isLiveWindow(appWindows.dock) && appWindows.dock.isVisible();

function hideSelectionSurfaces(): void {
  areaSelection.parkAreaSelectionWindow();
  pickers.hideWindowSelectionOverlay();
}

/** Shows the card with the new screenshot, plays the shutter and copies the picture, all without waiting for it. */
async function announce({ request, filePath, timestamp }: Screenshot, png: Buffer): Promise<void> {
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
    try {
      writePngToClipboard(png);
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

/** The picture itself proves the permission. It is only checked where the last try failed: the user waits for it. */
async function takePermittedPicture(
  { request, filePath }: Screenshot,
  frozen: AreaSelectionScreenshot | null,
): Promise<Buffer> {
  try {
    return await takePicture(request, frozen, filePath);
  } catch (error) {
    doubtScreencaptureAccess();
    if (await validateScreencaptureAccess()) throw error;
    throw new Error(SCREEN_RECORDING_ACCESS_REQUIRED_MESSAGE, { cause: error });
  }
}

async function makeScreenshot(screenshot: Screenshot, freeze: AreaFreeze | null): Promise<void> {
  const { request, filePath } = screenshot;
  if (!hadScreencaptureAccess() && !(await validateScreencaptureAccess())) {
    // The selection overlay would cover the permission dialog.
    if (request.useFrozenAreaScreenshot) hideSelectionSurfaces();
    if (freeze) traceAreaCapture(freeze.traceId, 'screen-recording-permission-unavailable');
    throw new Error(SCREEN_RECORDING_ACCESS_REQUIRED_MESSAGE);
  }
  if (isDockVisible()) captureDock.hideDockWindow();
  // Before anything that can fail or last: a selection that stayed would go on taking every click, and the next one,
  // begun meanwhile, would be hidden in its place.
  hideSelectionSurfaces();
  const frozen = freeze && (await waitForFreeze(freeze));
  const folder = path.dirname(filePath);
  await mkdir(folder, { recursive: true });
  // The card, the editor and the library read and write the file.
  await registerManagedRoot(folder);
  await announce(screenshot, await takePermittedPicture(screenshot, frozen));
}

async function takeScreenshot(options: unknown): Promise<CaptureTakeResult> {
  const timestamp = Date.now();
  const wasDockVisible = isDockVisible();
  let request: ScreenshotRequest;
  try {
    request = readScreenshotRequest(options);
  } catch (error) {
    return { ok: false, error: messageOf(error) };
  }

  const dir = chooseFolder(appState.preferences.captureFolder, getDefaultCaptureRoot());
  const name = `${formatLumarekFileStem('Screenshot', new Date(timestamp))}.png`;
  const { filePath, release } = reserveUniquePath(dir, name);
  const freeze = request.useFrozenAreaScreenshot ? takeAreaFreeze() : null;
  try {
    await makeScreenshot({ request, filePath, timestamp }, freeze);
    if (freeze) finishAreaCaptureTrace(freeze.traceId, 'screenshot-saved', { mode: request.mode });
    addToRecents(filePath);
    return { ok: true, path: filePath, dir, timestamp };
  } catch (error) {
    console.error('[capture] screencapture failed:', error);
    if (freeze) finishAreaCaptureTrace(freeze.traceId, 'screenshot-failed', { error: messageOf(error) });
    if (wasDockVisible) captureDock.revealDockWindow();
    return { ok: false, error: messageOf(error) };
  } finally {
    freeze?.drop();
    release();
  }
}

export function registerScreenshots(): void {
  registerIpc('capture:take', (_event, options) => takeScreenshot(options));
}
