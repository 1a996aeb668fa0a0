import { readFile, rm } from 'node:fs/promises';
import { nativeImage, type WebContents } from 'electron';
import type { ActionResult } from '#contracts/base/action-result';
import { isJsonObject } from '#contracts/base/json';
import { messageOf } from '#contracts/base/message-of';
import { writePngToClipboard } from '../../copy-to-clipboard';
import { services } from '../../services';
import { assertManagedReadPath, assertManagedWritePath } from '../../shell/files/managed-paths';
import { registerIpc, registerIpcEvent, sendToAllWindows, sendToPage } from '../../shell/ipc/register-ipc';
import { isActiveCapturePreviewSender, isCurrentCapturePreviewAction } from '../../shell/ipc/sender-windows';
import { captureDock } from '../dock/capture-dock';
import {
  acceptPreviewImage,
  acceptPreviewPage,
  closeCopiedPreview,
  getPreviewedCapture,
  hideCapturePreviewWindow,
  keepCapturePreviewOpen,
  type PreviewedCapture,
  scheduleCapturePreviewAutoClose,
} from './preview-card';

type ActionChannel = 'capture-preview:copy' | 'capture-preview:edit' | 'capture-preview:delete';

/** Registers the action of a button on the screenshot's preview card. `failure` is logged before an error. */
function registerAction(
  channel: ActionChannel,
  failure: string,
  act: (capture: PreviewedCapture) => Promise<void>,
): void {
  registerIpc(channel, async ({ sender }, action): Promise<ActionResult> => {
    const capture = isCurrentCapturePreviewAction(sender, action) ? getPreviewedCapture() : null;
    if (!capture) return { ok: false, error: 'No active capture preview.' };
    try {
      await act(capture);
      return { ok: true };
    } catch (error) {
      console.error(failure, error);
      return { ok: false, error: messageOf(error) };
    }
  });
}

async function copyCapture(capture: PreviewedCapture): Promise<void> {
  writePngToClipboard(await readFile(await assertManagedReadPath(capture.filePath, 'capturePreviewPath')));
  // Closes the preview card only if it still shows this screenshot. In the meantime, it may have been reused for the
  // next one.
  if (getPreviewedCapture() === capture) closeCopiedPreview();
}

async function editCapture({ filePath, timestamp, mode, displayDimensions }: PreviewedCapture): Promise<void> {
  hideCapturePreviewWindow();
  const hasOpened = await services.editorWindows.openScreenshot(filePath, timestamp, {
    captureMode: mode,
    ...(displayDimensions && { displayDimensions }),
    ...(mode === 'area' && { defaultSource: 'area-capture-edit' }),
  });
  if (!hasOpened) throw new Error('Another screenshot is still open in the editor.');
  captureDock.clearScreenForEditor();
  services.shell.ensureDockIcon('capture-editor-opened');
}

async function deleteCapture({ filePath }: PreviewedCapture): Promise<void> {
  hideCapturePreviewWindow();
  const recent = services.receipts.listAll().find((receipt) => receipt.filePath === filePath);
  try {
    await rm(await assertManagedWritePath(filePath, 'capturePreviewPath'), { force: true });
  } catch (error) {
    // Notifies the user, who would otherwise believe that the file was deleted, because the screenshot's preview card
    // has closed.
    services.notifications.announceFailure('Couldn’t delete the screenshot', `It is still at ${filePath}.`);
    throw error;
  }
  // Makes an open library refresh its list.
  if (recent) sendToAllWindows('dashboard:receipt-updated', recent);
}

/**
 * Longest time to keep the screenshot's preview card open for a drag, because macOS doesn't report when a drag ends.
 */
const DRAG_LIMIT_MS = 60_000;

/**
 * Starts dragging the screenshot's file into another application. The preview card must stay visible, since hiding it
 * would end the drag.
 */
function dragCapture(page: WebContents, action: unknown): void {
  const capture = isCurrentCapturePreviewAction(page, action) ? getPreviewedCapture() : null;
  if (!capture) return;
  scheduleCapturePreviewAutoClose(DRAG_LIMIT_MS);
  try {
    page.startDrag({
      file: capture.filePath,
      icon: nativeImage.createFromBuffer(capture.thumbnail, { scaleFactor: 2 }),
    });
  } catch (error) {
    console.error('[capture] startDrag failed:', error);
    sendToPage(page, 'capture-preview:drag-finished');
    scheduleCapturePreviewAutoClose();
  }
}

export function registerCapturePreview(): void {
  registerIpcEvent('capture-preview:renderer-ready', ({ sender }) => {
    if (isActiveCapturePreviewSender(sender)) acceptPreviewPage();
  });
  registerIpcEvent('capture-preview:ready', ({ sender }, action) => {
    if (isActiveCapturePreviewSender(sender) && isJsonObject(action)) acceptPreviewImage(action.token);
  });
  registerIpc('capture-preview:extend', ({ sender }, action) => {
    if (isCurrentCapturePreviewAction(sender, action)) keepCapturePreviewOpen();
  });
  registerIpc('capture-preview:release', ({ sender }, action) => {
    if (isCurrentCapturePreviewAction(sender, action)) scheduleCapturePreviewAutoClose();
  });
  registerIpc('capture-preview:close', ({ sender }, action) => {
    if (isCurrentCapturePreviewAction(sender, action)) hideCapturePreviewWindow();
  });
  registerAction('capture-preview:copy', '[capture] copy to clipboard failed:', copyCapture);
  registerAction('capture-preview:edit', '[capture-flow] failed to open capture editor:', editCapture);
  registerAction('capture-preview:delete', '[capture] delete file failed:', deleteCapture);
  registerIpcEvent('capture-preview:start-drag', ({ sender }, action) => dragCapture(sender, action));
}
